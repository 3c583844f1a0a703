// The smallest host: it links the installed library and uses it.

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Templates/SharedPtr.h>

int main()
{
    try {
        throw Quorvel::Exceptions::NotFound("nothing", __FILE__, __LINE__);
    } catch (Quorvel::Exceptions::BaseException const& exception) {
        return exception.errorCode() == 31 ? 0 : 1;
    }
}
