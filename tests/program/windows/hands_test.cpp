// Types into the fields of all windows as quick people do, and looks whether each text is where it was typed,
// and nowhere else. HANDS="" tells each step, and HANDS="Tray 1 > Document > Properties" does so there alone.
// It follows menus, tabs and buttons from the desktop, with three documents in different states. It doesn't
// reach windows that only another program's request opens, nor a list's own menu. Login, the settings of a
// printer, the password of a mail server and the gateway monitor store no text of the person's own.

#include "program/windows/hands.h"

TEST_F(Hands, StoreWhatIsTypedWhereItIsTyped) {
    typeEverywhere(By::Tab);
}

TEST_F(Hands, StoreTheSameAfterEnter) {
    typeEverywhere(By::Enter);
}

TEST_F(Hands, StoreNothingOfWhatIsDropped) {
    typeEverywhere(By::TabThenEscape);
}
