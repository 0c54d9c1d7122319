/* Becomes part of curl, which compares a server's name with those of its certificate, but no address. */

static bool is_made_out_to_address(const CERT_CONTEXT *certificate, const char *host)
{
  unsigned char address[16];
  const DWORD size = Curl_inet_pton(AF_INET, host, address) == 1 ? 4 :
                     Curl_inet_pton(AF_INET6, host, address) == 1 ? 16 : 0;
  const CERT_INFO *info = certificate->pCertInfo;
  const CERT_EXTENSION *extension =
    CertFindExtension(szOID_SUBJECT_ALT_NAME2, info->cExtension, info->rgExtension);
  CERT_ALT_NAME_INFO *names = NULL;
  DWORD length = 0;
  DWORD i;
  bool found = false;

  if(!size || !extension ||
     !CryptDecodeObjectEx(X509_ASN_ENCODING, szOID_SUBJECT_ALT_NAME2, extension->Value.pbData,
                          extension->Value.cbData, CRYPT_DECODE_ALLOC_FLAG, NULL, &names, &length))
    return false;
  for(i = 0; i < names->cAltEntry && !found; i++) {
    const CERT_ALT_NAME_ENTRY *entry = &names->rgAltEntry[i];
    found = entry->dwAltNameChoice == CERT_ALT_NAME_IP_ADDRESS &&
            entry->IPAddress.cbData == size && !memcmp(entry->IPAddress.pbData, address, size);
  }
  LocalFree(names);
  return found;
}
