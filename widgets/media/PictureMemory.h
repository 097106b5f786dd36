#pragma once

/// At start-up: how the program's memory is handed out, for the sake of the many large pictures.
void SetUpPictureMemory();
