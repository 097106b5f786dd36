#include "common/application/ApplicationInterface.h"

ApplicationInterface& App()
{
    static ApplicationInterface& application = *new ApplicationInterface;
    return application;
}
