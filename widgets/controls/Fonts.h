// The fonts of the program's own texts, and lengths that go with them.
#pragma once

#include <wx/font.h>

class wxWindow;

/// The system puts a similar face where it lacks this one.
wxFont MakeFont(int points, bool bold = false, const char* face = "Arial");

/// `pixels` of a layout for 96 dots per inch, as they have to be where texts are larger: for widths and
/// heights that hold texts.
int ScaledForText(int pixels);

/// Makes the text fields in the window high enough for their letters: on screens with many dots per inch the
/// toolkit counts too little. To be called before the window is laid out; QuorvaneDialog does.
void FitTextFields(wxWindow& window);
