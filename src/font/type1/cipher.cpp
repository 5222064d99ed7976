/*
 * Steps one cipher state per thread, so encrypting moves the very key that decrypting uses next.
 */
#include "font/type1/cipher.h"

namespace CFF {

namespace {

thread_local constinit PFB::CCipher SharedCipher(0);

}  // namespace

unsigned char Encrypt(unsigned char plain) { return SharedCipher.Encrypt(plain); }
unsigned char Decrypt(unsigned char cipher) { return SharedCipher.Decrypt(cipher); }

}  // namespace CFF
