// The mark at a cell whose record couldn't be changed, say as another PC edits it. Whoever types on
// without looking sees it afterwards.
#pragma once

class TBaseWorkForm;
class TZNGridColumn;

void MarkRefused(TBaseWorkForm& form, TZNGridColumn& column);
void ForgetRefused(TBaseWorkForm& form); // he goes on
