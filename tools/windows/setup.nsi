; The setup. makensis gets -DSOURCE, the folder that "collect" has made, -DVERSION, -DICON and -DOUT.
; "/S" installs without questions, "/D=C:\Folder" after it sets another folder.
Target amd64-unicode
SetCompressor /SOLID lzma
!include MUI2.nsh
!include LogicLib.nsh

Name "Quarvelle ${VERSION}"
OutFile "${OUT}"
RequestExecutionLevel admin
!define UNINSTALL "Software\Microsoft\Windows\CurrentVersion\Uninstall\Quarvelle"
InstallDir "$PROGRAMFILES64\Quarvelle"
InstallDirRegKey HKLM "${UNINSTALL}" InstallLocation ; folder of the last version

VIProductVersion "${VERSION}.0.0"
VIAddVersionKey ProductName "Quarvelle"
VIAddVersionKey ProductVersion "${VERSION}"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey FileDescription "Quarvelle Setup"
VIAddVersionKey LegalCopyright ""

!define MUI_ICON "${ICON}"
!define MUI_UNICON "${ICON}"
!insertmacro MUI_PAGE_DIRECTORY
!insertmacro MUI_PAGE_INSTFILES
; Starts the program through the desktop, so that it doesn't get the setup's rights.
!define MUI_FINISHPAGE_RUN "$WINDIR\explorer.exe"
!define MUI_FINISHPAGE_RUN_PARAMETERS '$\"$INSTDIR\Quarvelle.exe$\"'
Var LastText
!define MUI_FINISHPAGE_TEXT $LastText
!define MUI_FINISHPAGE_TEXT_LARGE
!insertmacro MUI_PAGE_FINISH
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES
!insertmacro MUI_LANGUAGE German
!insertmacro MUI_LANGUAGE English

; Written by the first section
!define NETWORK_SETTINGS "$\r$\n$\r$\nLanmanServer\Parameters: EnableOpLocks, EnableLeasing, CachedOpenLimit, AutoDisconnect$\r$\n$\r$\nLanmanWorkStation\Parameters: DirectoryCacheLifetime, FileInfoCacheLifetime, EnableBandwidthThrottling, AutoDisconnect, KeepConn$\r$\n$\r$\nMrxSmb\Parameters: OplocksDisabled"

LangString RUNS ${LANG_GERMAN} "Quarvelle läuft noch. Bitte beenden Sie es, und versuchen Sie es dann erneut."
LangString RUNS ${LANG_ENGLISH} "Quarvelle is still running. Please close it and try again."
LangString RESTART ${LANG_GERMAN} "Quarvelle wurde installiert.$\r$\n$\r$\nDie Einstellungen für Ordner, in denen mehrere PCs arbeiten, gelten ab dem nächsten Start dieses PCs. Starten Sie ihn vor dem Wettkampf neu."
LangString RESTART ${LANG_ENGLISH} "Quarvelle has been installed.$\r$\n$\r$\nThe settings for folders in which several PCs work take effect when this PC is next started. Restart it before the event."

LangString REMOVED ${LANG_GERMAN} "Quarvelle wurde entfernt. Wettkämpfe und Einstellungen des Programms sind noch da.$\r$\n$\r$\nAuch Windows' Einstellungen für Ordner, in denen mehrere PCs arbeiten, bleiben: Andere Programme können sie brauchen. Wer sie zurücksetzen will, löscht mit regedit unter HKEY_LOCAL_MACHINE\SYSTEM\CurrentControlSet\Services diese Werte und startet den PC neu:${NETWORK_SETTINGS}"
LangString REMOVED ${LANG_ENGLISH} "Quarvelle has been removed. Competitions and the program's settings are still there.$\r$\n$\r$\nWindows' settings for folders in which several PCs work stay too: other programs may need them. To set them back, delete these values with regedit below HKEY_LOCAL_MACHINE\SYSTEM\CurrentControlSet\Services and restart the PC:${NETWORK_SETTINGS}"

; A running program can't be replaced, and a partial update would be worse than none.
!macro END_UNLESS_CLOSED FOLDER
    ${Do}
        ${IfNot} ${FileExists} "${FOLDER}\Quarvelle.exe"
            ${Break}
        ${EndIf}
        ClearErrors
        FileOpen $0 "${FOLDER}\Quarvelle.exe" a
        ${IfNot} ${Errors}
            FileClose $0
            ${Break}
        ${EndIf}
        ${If} ${Cmd} `MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "$(RUNS)" /SD IDCANCEL IDCANCEL`
            SetErrorLevel 2
            Quit
        ${EndIf}
    ${Loop}
!macroend

; Settings that src/shell/NetworkFileSettings.cpp checks at each start: Windows must not cache shared
; files or close idle connections. They apply after Windows' next start.
!macro NETWORK_SETTING SERVICE NAME VALUE
    ClearErrors
    ReadRegDWORD $0 HKLM "System\CurrentControlSet\Services\${SERVICE}\Parameters" ${NAME}
    ${If} ${Errors}
    ${OrIf} $0 <> ${VALUE}
        WriteRegDWORD HKLM "System\CurrentControlSet\Services\${SERVICE}\Parameters" ${NAME} ${VALUE}
        StrCpy $LastText "$(RESTART)"
    ${EndIf}
!macroend

Section
    SetRegView 64
    SetShellVarContext all
    !insertmacro END_UNLESS_CLOSED $INSTDIR

    ReadRegStr $1 HKLM "${UNINSTALL}" InstallLocation
    ${If} $1 != ""
    ${AndIf} $1 != $INSTDIR ; the last version has another folder
        !insertmacro END_UNLESS_CLOSED $1
        ExecWait '"$1\Uninstall.exe" /S _?=$1' $2
        ${If} $2 == 0 ; else it is still needed
            Delete "$1\Uninstall.exe"
            RMDir "$1"
        ${EndIf}
    ${EndIf}

    StrCpy $LastText "$(MUI_TEXT_FINISH_INFO_TEXT)"
    !insertmacro NETWORK_SETTING LanmanServer EnableOpLocks 0
    !insertmacro NETWORK_SETTING LanmanServer EnableLeasing 0
    !insertmacro NETWORK_SETTING LanmanServer CachedOpenLimit 0
    !insertmacro NETWORK_SETTING LanmanServer AutoDisconnect 0x7FFFFFFF
    !insertmacro NETWORK_SETTING LanmanWorkStation DirectoryCacheLifetime 0
    !insertmacro NETWORK_SETTING LanmanWorkStation FileInfoCacheLifetime 0
    !insertmacro NETWORK_SETTING LanmanWorkStation EnableBandwidthThrottling 0
    !insertmacro NETWORK_SETTING LanmanWorkStation AutoDisconnect 0x7FFFFFFF
    !insertmacro NETWORK_SETTING LanmanWorkStation KeepConn 0xFFFF
    !insertmacro NETWORK_SETTING MrxSmb OplocksDisabled 1

    SetOutPath $INSTDIR
    File /r "${SOURCE}/*"
    CreateShortcut "$SMPROGRAMS\Quarvelle.lnk" "$INSTDIR\Quarvelle.exe"
    WriteUninstaller "$INSTDIR\Uninstall.exe"
    WriteRegStr HKLM "${UNINSTALL}" DisplayName "Quarvelle"
    WriteRegStr HKLM "${UNINSTALL}" DisplayVersion "${VERSION}"
    WriteRegStr HKLM "${UNINSTALL}" DisplayIcon "$INSTDIR\Quarvelle.exe"
    WriteRegStr HKLM "${UNINSTALL}" InstallLocation "$INSTDIR"
    WriteRegStr HKLM "${UNINSTALL}" UninstallString '"$INSTDIR\Uninstall.exe"'
    WriteRegStr HKLM "${UNINSTALL}" QuietUninstallString '"$INSTDIR\Uninstall.exe" /S'
    WriteRegDWORD HKLM "${UNINSTALL}" NoModify 1
    WriteRegDWORD HKLM "${UNINSTALL}" NoRepair 1
SectionEnd

; Default folders for settings and data. RMDir deletes them only if they are empty.
!macro REMOVE_EMPTY SETTINGS ARCHIVES
    RMDir "${SETTINGS}\Cfg"
    RMDir "${SETTINGS}\Logs"
    RMDir "${SETTINGS}\Report"
    RMDir "${SETTINGS}\Backup\Samples"
    RMDir "${SETTINGS}\Backup"
    RMDir "${SETTINGS}\EventData"
    RMDir "${ARCHIVES}\ArchiveData"
    RMDir "${SETTINGS}"
    RMDir "${ARCHIVES}"
!macroend

; Removes only installed files, since competitions and settings may be in the program's folder too. Keeps
; the network settings, since other programs may rely on them.
Section Uninstall
    SetRegView 64
    SetShellVarContext all
    !insertmacro END_UNLESS_CLOSED $INSTDIR
    !include "${SOURCE}.nsh"
    Delete "$INSTDIR\Uninstall.exe"
    RMDir $INSTDIR
    Delete "$SMPROGRAMS\Quarvelle.lnk"
    DeleteRegKey HKLM "${UNINSTALL}"
    ${If} $EXEDIR != $INSTDIR ; a newer setup runs it there and needs the folders
        !insertmacro REMOVE_EMPTY $INSTDIR $INSTDIR
        SetShellVarContext current
        !insertmacro REMOVE_EMPTY "$APPDATA\Tessarivandel\QV12" "$APPDATA\Tessarivandel"
        StrCpy $0 $APPDATA 3
        !insertmacro REMOVE_EMPTY "$0TessarivandelV12\QV12" "$0TessarivandelV12"
        MessageBox MB_OK|MB_ICONINFORMATION "$(REMOVED)" /SD IDOK
    ${EndIf}
SectionEnd
