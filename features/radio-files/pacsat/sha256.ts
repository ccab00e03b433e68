// Files are verified within one synchronous step, also on phones, where the platform's own digest isn't at hand for that.
export { sha256 } from '@noble/hashes/sha2.js';
export { bytesToHex as toHex } from '@noble/hashes/utils.js';
