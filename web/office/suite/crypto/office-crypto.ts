/*
 * Turns a package into a password-locked compound file and back; the file holds two streams,
 * EncryptionInfo and EncryptedPackage. For reading, decrypt looks at the version at the head of
 * the info stream and picks one of two readers, which stretch the password into a hash, derive
 * keys from it, test them on a verifier and only then decrypt the content. For writing, encrypt
 * draws a random content key, encrypts the package with it in segments, and uses the password just
 * to seal that key and the verifier. Salts, block keys and segment numbers have to be combined the
 * same way on both sides, so a change to encrypt needs its match in decryptAgile.
 */
import { cbc, ecb } from '@noble/ciphers/aes.js';
import { codedError } from '../../../../src/common/errors.ts';
import { fromBase64, toBase64 } from '../../../widgets/base64.ts';
import { elementsOf, parse, type XmlElement } from '../package/xml-tree.ts';
import { type Bytes, readCompoundFile, writeCompoundFile } from './compound-file.ts';
import { sha } from './sha.ts';

/**
 * Password-protected office documents (MS-OFFCRYPTO). Two methods are read: "agile", which an XML text describes, and the
 * older "standard" one. Agile encryption with AES-256 and SHA-512 is written.
 */

type Digest = (bytes: Uint8Array) => Uint8Array;

/**
 * Bytes of content that share one IV. It is a multiple of BLOCK, so only the last segment can need
 * padding and each segment sits at the same offset before and after encryption.
 */
const SEGMENT = 4096;
const BLOCK = 16;
/**
 * Written into new files, and assumed on reading when a descriptor gives no count or zero.
 */
const SPIN_COUNT = 100_000;
/** The standard allows no more, and a file could otherwise keep the page busy for days. */
const MOST_SPINS = 10_000_000;
/**
 * Fixed, because decryptStandard finds no count in the info stream.
 */
const STANDARD_SPINS = 50_000;

/** What tells the keys apart that are derived from one password, as the standard gives them. */
const BLOCK_KEYS = {
  verifierInput: [0xfe, 0xa7, 0xd2, 0x76, 0x3b, 0x4b, 0x9e, 0x79],
  verifierValue: [0xd7, 0xaa, 0x0f, 0x6d, 0x30, 0x61, 0x34, 0x4e],
  secretKey: [0x14, 0x6e, 0x0b, 0xe7, 0xab, 0xac, 0xd0, 0xd6],
  hmacKey: [0x5f, 0xb2, 0xad, 0x01, 0x0c, 0xb9, 0xe1, 0xf6],
  hmacValue: [0xa0, 0x67, 0x7f, 0x02, 0xb2, 0x2c, 0x84, 0x33],
};

const ENCRYPTION_NS = 'http://schemas.microsoft.com/office/2006/encryption';
const KEY_ENCRYPTOR_NS = 'http://schemas.microsoft.com/office/2006/keyEncryptor';

/**
 * openPackage compares this message word for word to tell the user that the encryption can't be
 * opened.
 */
const unsupported = () => new Error('unsupported');
const wrongPassword = () => codedError('badpass', 'badpass');

/* ------------------------------------------------------------ common steps */

function concat(...parts: ArrayLike<number>[]): Bytes {
  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

/**
 * Little-endian, so 1 becomes 01 00 00 00.
 */
function indexBytes(index: number): Bytes {
  const bytes = new Uint8Array(4);
  new DataView(bytes.buffer).setUint32(0, index, true);
  return bytes;
}

/**
 * UTF-16, little-endian, with no byte order mark or terminator: "A" becomes 41 00. A character
 * beyond the first 65,536 is two code units and so takes four bytes.
 */
function passwordBytes(password: string): Bytes {
  const bytes = new Uint8Array(password.length * 2);
  const view = new DataView(bytes.buffer);
  for (let at = 0; at < password.length; at++) view.setUint16(at * 2, password.charCodeAt(at), true);
  return bytes;
}

/** Cut, or lengthened with 0x36. */
function fit(hash: Uint8Array, length: number): Bytes {
  // The filler goes in first, so whatever a short hash does not cover stays 0x36: a 20-byte SHA-1
  // hash as a 32-byte key ends in twelve such bytes.
  const bytes = new Uint8Array(length).fill(0x36);
  // Without the cut, set would throw for a hash longer than the target.
  bytes.set(hash.subarray(0, length));
  return bytes;
}

function hashPassword(digest: Digest, salt: Uint8Array, password: string, spinCount: number): Uint8Array {
  const first = digest(concat(salt, passwordBytes(password)));
  // One buffer serves all rounds: four bytes for the round's number, then the hash of the round
  // before. A digest's length is constant, so each result fits exactly over the last.
  const buffer = concat(indexBytes(0), first);
  const view = new DataView(buffer.buffer);
  for (let round = 0; round < spinCount; round++) {
    view.setUint32(0, round, true);
    // The digest is complete before set overwrites its input, so the order within the round holds.
    buffer.set(digest(buffer), 4);
  }
  return buffer.slice(4);
}

/** Only whole blocks. Without an `iv`, each block stands alone. */
export function aesDecrypt(key: Uint8Array, data: Uint8Array, iv?: Uint8Array | null): Uint8Array {
  // The cipher refuses partial blocks, so up to 15 trailing bytes are left out: 4100 bytes are
  // read as 4096.
  const blocks = data.subarray(0, data.length - (data.length % BLOCK));
  // The padding here is zeros, which the cipher can't recognise and strip. Callers cut the result
  // to a size they know.
  const options = { disablePadding: true };
  return iv ? cbc(key, iv.subarray(0, BLOCK), options).decrypt(blocks) : ecb(key, options).decrypt(blocks);
}

/** Data that does not fill its last block is padded with zeros. */
function aesEncrypt(key: Uint8Array, iv: Uint8Array, data: Uint8Array): Uint8Array {
  // 20 bytes become 32, while 4096 stay 4096: full blocks get no extra one.
  const padded = new Uint8Array(Math.ceil(data.length / BLOCK) * BLOCK);
  padded.set(data);
  return cbc(key, iv, { disablePadding: true }).encrypt(padded);
}

/**
 * The lengths must be compared too, since `every` is true for an empty array and ignores surplus
 * bytes in the other.
 */
const equal = (one: Uint8Array, other: Uint8Array): boolean =>
  one.length === other.length && one.every((byte, at) => byte === other[at]);

/** The content of an EncryptedPackage stream, whose first eight bytes tell its size when decrypted. */
function splitPackage(stream: Uint8Array): { size: number; data: Uint8Array } {
  if (stream.length < 8) throw unsupported();
  // The stream may be a view into a larger buffer, so its offset has to be passed on.
  const view = new DataView(stream.buffer, stream.byteOffset, stream.byteLength);
  // The size is a 64-bit little-endian number read in two halves. Multiplying keeps the upper half
  // intact, where a bit shift would work in 32 bits.
  return { size: view.getUint32(0, true) + view.getUint32(4, true) * 2 ** 32, data: stream.subarray(8) };
}

/* ----------------------------------------------------------------- reading */

const DIGEST_NAME = /^SHA-?(1|256|384|512)$/;

/** The digest that a descriptor names; the fallback when it names none. */
function digestOf(element: XmlElement, fallback: Digest): Digest {
  const name = element.getAttribute('hashAlgorithm');
  if (name === null) return fallback;
  // "SHA512" and "SHA-512" both occur as spellings. Only the number is kept, and the name is
  // rebuilt with the hyphen that sha.get expects.
  const bits = DIGEST_NAME.exec(name)?.[1];
  const digest = bits === undefined ? null : sha.get(`SHA-${bits}`);
  if (!digest) throw unsupported();
  return digest;
}

function keyLengthOf(bits: number): number {
  // Zero, which also stands for a missing attribute, counts as 128 bits. 256 gives 32 bytes.
  const length = (bits || 128) / 8;
  if (length !== 16 && length !== 24 && length !== 32) throw unsupported();
  return length;
}

/**
 * Missing or unreadable numbers become 0, so that callers can put their default after `||`.
 */
const numberIn = (element: XmlElement, name: string): number => Number(element.getAttribute(name)) || 0;
const bytesIn = (element: XmlElement, name: string): Bytes =>
  fromBase64((element.getAttribute(name) ?? '').replace(/\s+/g, ''));

function decryptAgile(info: Uint8Array, stream: Uint8Array, password: string): Bytes {
  // The text starts after eight bytes, the version and flags that encrypt also puts in front of
  // it.
  const elements = Array.from(elementsOf(parse(new TextDecoder().decode(info.subarray(8)))));
  const keyData = elements.find(({ localName }) => localName === 'keyData');
  // A descriptor can list several key encryptors whose elements share this local name. The spin
  // count marks the one that a password opens.
  const encryptor = elements.find(
    (element) => element.localName === 'encryptedKey' && element.hasAttribute('spinCount'),
  );
  if (!keyData || !encryptor) throw unsupported();
  for (const element of [keyData, encryptor]) {
    if ((element.getAttribute('cipherAlgorithm') ?? 'AES').toUpperCase() !== 'AES') throw unsupported();
  }

  const spinCount = numberIn(encryptor, 'spinCount') || SPIN_COUNT;
  // This has to come before hashPassword, whose loop runs without a pause and can't be
  // interrupted.
  if (spinCount > MOST_SPINS) throw unsupported();
  const digest = digestOf(encryptor, sha.sha1);
  const salt = bytesIn(encryptor, 'saltValue');
  const keyLength = keyLengthOf(numberIn(encryptor, 'keyBits'));
  const hash = hashPassword(digest, salt, password, spinCount);
  // The sealed values share the password hash and the IV, which is the salt fitted to 16 bytes.
  // Only the block key gives each its own AES key.
  const open = (name: string, blockKey: number[]) =>
    aesDecrypt(fit(digest(concat(hash, blockKey)), keyLength), bytesIn(encryptor, name), fit(salt, BLOCK));

  const verifier = open('encryptedVerifierHashInput', BLOCK_KEYS.verifierInput);
  const expected = open('encryptedVerifierHashValue', BLOCK_KEYS.verifierValue);
  // Only the verifier's real length is hashed; zeros that filled its last block would change the
  // digest.
  const actual = digest(verifier.subarray(0, numberIn(encryptor, 'saltSize') || BLOCK));
  // With padding off, a wrong password yields noise instead of an error, so this comparison is
  // what reveals it. The expected hash is cut because it was padded as well: 20 bytes of SHA-1
  // come out as 32.
  if (!equal(actual, expected.subarray(0, actual.length))) throw wrongPassword();

  const secretKey = open('encryptedKeyValue', BLOCK_KEYS.secretKey);
  // The content key's length comes from keyData, which may differ from that of the key which
  // sealed it.
  const key = secretKey.subarray(0, keyLengthOf(numberIn(keyData, 'keyBits')));
  const segmentDigest = digestOf(keyData, digest);
  const segmentSalt = bytesIn(keyData, 'saltValue');
  const { size, data } = splitPackage(stream);
  const content = new Uint8Array(data.length);
  // Segment numbers start at 0 and go into the IV, so the bytes from 8192 on need index 2. The
  // chaining starts afresh in each segment.
  for (let at = 0, index = 0; at < data.length; at += SEGMENT, index++) {
    const iv = fit(segmentDigest(concat(segmentSalt, indexBytes(index))), BLOCK);
    content.set(aesDecrypt(key, data.subarray(at, at + SEGMENT), iv), at);
  }
  // Drops the padding: a package of 5000 bytes arrives as 5008.
  return content.slice(0, size);
}

/** AES with 128, 192 or 256 bits, or left to the key's size. */
const STANDARD_CIPHERS = [0, 0x660e, 0x660f, 0x6610];

function decryptStandard(info: Uint8Array, stream: Uint8Array, password: string): Bytes {
  const view = new DataView(info.buffer, info.byteOffset, info.byteLength);
  // Version, flags and the header's size take four bytes each. With a header of 164 bytes, the
  // verifier starts at 176; its salt, after a four-byte length, at 180; and the encrypted
  // verifier, after a 16-byte salt, at 196.
  const header = 12;
  const verifierAt = header + view.getUint32(8, true);
  if (!STANDARD_CIPHERS.includes(view.getUint32(header + 8, true))) throw unsupported();
  const keyLength = keyLengthOf(view.getUint32(header + 16, true));
  const saltAt = verifierAt + 4;
  const verifierData = saltAt + view.getUint32(verifierAt, true);
  const salt = info.subarray(saltAt, verifierData);

  // The stretched hash is hashed once more with block number 0, as one key serves both the
  // verifier and the content.
  const hash = sha.sha1(concat(hashPassword(sha.sha1, salt, password, STANDARD_SPINS), indexBytes(0)));
  // The 20 hash bytes are XORed into the start of a 64-byte block and the rest stays filler. Two
  // such halves give 40 bytes, enough for the longest key of 32.
  const half = (filler: number) => {
    const block = new Uint8Array(64).fill(filler);
    hash.forEach((byte, at) => (block[at] = byte ^ filler));
    return sha.sha1(block);
  };
  const key = concat(half(0x36), half(0x5c)).subarray(0, keyLength);

  const verifier = aesDecrypt(key, info.subarray(verifierData, verifierData + 16));
  // Four bytes between the verifier and its hash are skipped. The hash fills 32 bytes when
  // encrypted, of which 20 count.
  const expected = aesDecrypt(key, info.subarray(verifierData + 20, verifierData + 52));
  if (!equal(sha.sha1(verifier), expected.subarray(0, 20))) throw wrongPassword();
  const { size, data } = splitPackage(stream);
  // Without an IV the blocks are independent, so the content needs no segments.
  return Uint8Array.from(aesDecrypt(key, data).subarray(0, size));
}

/** The package in a compound file. Fails with the code "badpass" when the password is wrong. */
export async function decrypt(file: Uint8Array, password: string): Promise<Bytes> {
  if (!globalThis.crypto?.subtle) throw new Error('Opening password-protected files needs a secure (https) page.');
  const container = readCompoundFile(file);
  const [info, stream] = [container.stream('EncryptionInfo'), container.stream('EncryptedPackage')];
  if (!info || !stream || info.length < 32) throw unsupported();
  const view = new DataView(info.buffer);
  const [major, minor] = [view.getUint16(0, true), view.getUint16(2, true)];
  if (major === 4 && minor === 4) return decryptAgile(info, stream, password);
  if ((major === 3 || major === 4) && minor === 2) return decryptStandard(info, stream, password);
  throw unsupported();
}

/* ----------------------------------------------------------------- writing */

interface Sealed {
  /**
   * The two salts are written in the clear; the other fields are already encrypted when they get
   * here.
   */
  keySalt: Uint8Array;
  passwordSalt: Uint8Array;
  hmacKey: Uint8Array;
  hmacValue: Uint8Array;
  verifierInput: Uint8Array;
  verifierValue: Uint8Array;
  secretKey: Uint8Array;
}

function descriptor(sealed: Sealed): string {
  // Values are not escaped, so pass only text without quotes, ampersands or angle brackets, as
  // base64 and the constants below are.
  const attributes = (values: Record<string, string | Uint8Array>) =>
    Object.entries(values)
      .map(([name, value]) => ` ${name}="${typeof value === 'string' ? value : toBase64(value)}"`)
      .join('');
  // These must describe what encrypt really does, because a reader picks its key length and digest
  // from them.
  const cipher = {
    saltSize: '16',
    blockSize: '16',
    keyBits: '256',
    hashSize: '64',
    cipherAlgorithm: 'AES',
    cipherChaining: 'ChainingModeCBC',
    hashAlgorithm: 'SHA512',
  };
  const keyData = attributes({ ...cipher, saltValue: sealed.keySalt });
  const integrity = attributes({ encryptedHmacKey: sealed.hmacKey, encryptedHmacValue: sealed.hmacValue });
  const encryptedKey = attributes({
    spinCount: String(SPIN_COUNT),
    ...cipher,
    saltValue: sealed.passwordSalt,
    encryptedVerifierHashInput: sealed.verifierInput,
    encryptedVerifierHashValue: sealed.verifierValue,
    encryptedKeyValue: sealed.secretKey,
  });
  return (
    '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n' +
    `<encryption xmlns="${ENCRYPTION_NS}" xmlns:p="${KEY_ENCRYPTOR_NS}/password" ` +
    `xmlns:c="${KEY_ENCRYPTOR_NS}/certificate"><keyData${keyData}/><dataIntegrity${integrity}/>` +
    `<keyEncryptors><keyEncryptor uri="${KEY_ENCRYPTOR_NS}/password"><p:encryptedKey${encryptedKey}/>` +
    '</keyEncryptor></keyEncryptors></encryption>'
  );
}

async function hmacSha512(key: Bytes, data: Bytes): Promise<Uint8Array> {
  const algorithm = { name: 'HMAC', hash: 'SHA-512' };
  const imported = await crypto.subtle.importKey('raw', key, algorithm, false, ['sign']);
  return new Uint8Array(await crypto.subtle.sign('HMAC', imported, data));
}

/** The compound file of a package that opens with the password alone. */
export async function encrypt(content: Uint8Array, password: string): Promise<Bytes> {
  if (!globalThis.crypto?.subtle) throw new Error('Saving with a password needs a secure (https) page.');
  const random = (length: number) => crypto.getRandomValues(new Uint8Array(length));
  // The lengths follow from their use: 16 for salts and the verifier, 32 for an AES-256 key, 64
  // for an HMAC key as long as a SHA-512 digest.
  const [keySalt, passwordSalt, secretKey, verifier, hmacKey] = [16, 16, 32, 16, 64].map(random) as [
    Bytes,
    Bytes,
    Bytes,
    Bytes,
    Bytes,
  ];
  const ivOf = (blockKey: ArrayLike<number>) => fit(sha.sha512(concat(keySalt, blockKey)), BLOCK);

  // Eight bytes for the size, then the padded content: 5000 bytes need 8 + 5008.
  const stream = new Uint8Array(8 + Math.ceil(content.length / BLOCK) * BLOCK);
  new DataView(stream.buffer).setUint32(0, content.length, true);
  for (let at = 0, index = 0; at < content.length; at += SEGMENT, index++) {
    stream.set(aesEncrypt(secretKey, ivOf(indexBytes(index)), content.subarray(at, at + SEGMENT)), 8 + at);
  }

  const hash = hashPassword(sha.sha512, passwordSalt, password, SPIN_COUNT);
  // The counterpart of `open` in decryptAgile. The salt already has 16 bytes and serves as the IV
  // unchanged.
  const seal = (blockKey: number[], data: Uint8Array) =>
    aesEncrypt(fit(sha.sha512(concat(hash, blockKey)), 32), passwordSalt, data);
  // The HMAC covers the whole stream, its size field included, so the loop above must have
  // finished. Its key and value are encrypted with the content key, not with one from the
  // password.
  const text = descriptor({
    keySalt,
    passwordSalt,
    verifierInput: seal(BLOCK_KEYS.verifierInput, verifier),
    verifierValue: seal(BLOCK_KEYS.verifierValue, sha.sha512(verifier)),
    secretKey: seal(BLOCK_KEYS.secretKey, secretKey),
    hmacKey: aesEncrypt(secretKey, ivOf(BLOCK_KEYS.hmacKey), hmacKey),
    hmacValue: aesEncrypt(secretKey, ivOf(BLOCK_KEYS.hmacValue), await hmacSha512(hmacKey, stream)),
  });
  // The first four bytes are 4 and 4 as little-endian numbers, by which decrypt chooses the agile
  // reader.
  const info = concat([4, 0, 4, 0, 0x40, 0, 0, 0], new TextEncoder().encode(text));
  return writeCompoundFile(info, stream);
}

export const officeCrypto = { encrypt, decrypt, aesDecrypt };
