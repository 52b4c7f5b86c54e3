/**
 * Reads and writes compound files held wholly in memory. Reading follows the header to the sector
 * table, the table to the directory, and a directory entry to its stream, which lies in whole
 * sectors or, if small, in the mini stream. Counts and chains from the file are bounded by its
 * length, so damaged tables still come to an end. Writing makes one fixed directory around two
 * given streams: it first plans all sectors by growing the table, and only then allocates the file
 * and fills it in.
 */
export type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Compound files (MS-CFB): the container of binary Office 97 documents, and of encrypted packages. They are small file
 * systems: sectors chained through a table, a directory, and a "mini stream" that shares sectors among small streams.
 */

const SIGNATURE = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];

/** Sector numbers above this one mean something else, such as the end of a chain. */
const LAST_SECTOR = 0xfffffff9;
const END_OF_CHAIN = 0xfffffffe;
const FREE_SECTOR = 0xffffffff;
const FAT_SECTOR = 0xfffffffd;
const DIFAT_SECTOR = 0xfffffffc;
const NO_STREAM = 0xffffffff;

/**
 * The header has room for this many table sectors: 76 + 109 * 4 = 512, its full size.
 */
const HEADER_FATS = 109;
const ENTRY_SIZE = 128;
const STORAGE = 1;
const STREAM = 2;
const ROOT = 5;

const u16 = (view: DataView, at: number) => view.getUint16(at, true);
const u32 = (view: DataView, at: number) => view.getUint32(at, true);

/** Tells by the first four bytes alone. */
export function isCompoundFile(bytes: Uint8Array): boolean {
  return SIGNATURE.slice(0, 4).every((byte, at) => bytes[at] === byte);
}

export interface CompoundFile {
  /** Finds a stream by its name in any letter case, wherever it lies. */
  has(name: string): boolean;
  /**
   * Gives null if there is no such stream, and fewer bytes than the directory promises if its
   * chain ends early.
   */
  stream(name: string): Bytes | null;
}

interface DirectoryEntry {
  name: string;
  type: number;
  start: number;
  size: number;
}

export function readCompoundFile(bytes: Uint8Array): CompoundFile {
  if (!SIGNATURE.every((byte, at) => bytes[at] === byte) || bytes.length < 512) throw new Error('not a compound file');
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // The header stores exponents: 9 means sectors of 512 bytes, 6 mini sectors of 64.
  const sectorSize = 2 ** u16(view, 30);
  const miniSectorSize = 2 ** u16(view, 32);
  const cutoff = u32(view, 56);
  const sectorCount = Math.ceil(bytes.length / sectorSize);

  // The header takes the place of one sector, so sector 0 starts at `sectorSize`. Past the end of
  // the file the piece is short or empty.
  const sector = (number: number): Uint8Array => bytes.subarray(sectorSize * (number + 1), sectorSize * (number + 2));

  /** The numbers in a sector, fewer where the file ends within it. */
  function numbersIn(number: number): number[] {
    const at = sectorSize * (number + 1);
    // The shift drops a last number that is cut off, which `u32` would throw on.
    const count = Math.max(0, Math.min(sectorSize, bytes.length - at)) >> 2;
    return Array.from({ length: count }, (_, index) => u32(view, at + index * 4));
  }

  function fatSectors(): number[] {
    // The stated count is capped by what the file could need, four bytes a sector and one table
    // sector to spare: 19,696 sectors of 512 bytes allow 155.
    const wanted = Math.min(u32(view, 44), Math.ceil((sectorCount * 4) / sectorSize) + 1);
    const isSector = (number: number) => number <= LAST_SECTOR;
    const found = Array.from({ length: HEADER_FATS }, (_, index) => u32(view, 76 + index * 4)).filter(isSector);
    let next = u32(view, 68);
    // The header's numbers come first, then those of the chained sectors. `left` ends a chain that
    // runs in a circle.
    for (
      let left = Math.min(u32(view, 72) + 1, sectorCount);
      left > 0 && isSector(next) && found.length < wanted;
      left--
    ) {
      const numbers = numbersIn(next);
      // The last number of such a sector is the link to the next one, so it must be taken off
      // before the others are added.
      next = numbers.pop() ?? END_OF_CHAIN;
      found.push(...numbers.filter(isSector));
    }
    return found.slice(0, wanted);
  }

  // Index is a sector's number, value the number of the sector after it. This holds only while the
  // table sectors stay in order.
  const fat = fatSectors().flatMap(numbersIn);

  /** A chain is never longer than the file, whatever its table says. */
  function chain(table: readonly number[], start: number, limit: number): number[] {
    const found: number[] = [];
    // A link to a place outside the table ends the chain like a proper end mark.
    for (let next = start; next <= LAST_SECTOR && found.length < limit; next = table[next] ?? END_OF_CHAIN) {
      found.push(next);
    }
    return found;
  }

  function readChain(start: number, size = bytes.length): Bytes {
    // Without a size the chain is followed to its end, as for the directory and the mini table;
    // `sectorCount` still bounds it.
    const limit = Math.min(sectorCount, Math.ceil(size / sectorSize));
    return join(chain(fat, start, limit).map(sector), size);
  }

  const directory = readDirectory(readChain(u32(view, 48)));

  let mini: { stream: Bytes; table: number[] } | undefined;
  // The mini stream and its table are loaded at the first small stream and then shared by later
  // calls.
  function readMini({ start, size }: DirectoryEntry): Bytes {
    if (!mini) {
      const table = readChain(u32(view, 60));
      // Relies on `join` giving a fresh array that starts at byte 0 of its buffer; a view into the
      // file would need its offset here.
      const tableView = new DataView(table.buffer);
      const [root] = directory;
      // The first directory entry is the root, and its start and size describe the mini stream
      // instead of a stream of its own.
      mini = {
        stream: root ? readChain(root.start, root.size) : new Uint8Array(),
        table: Array.from({ length: table.length >> 2 }, (_, index) => u32(tableView, index * 4)),
      };
    }
    const { stream, table } = mini;
    const limit = Math.min(table.length, Math.ceil(size / miniSectorSize));
    const sectors = chain(table, start, limit).map((number) =>
      stream.subarray(number * miniSectorSize, (number + 1) * miniSectorSize),
    );
    // Caps the claimed size, since a circular chain could otherwise repeat pieces beyond what the
    // mini stream holds.
    return join(sectors, Math.min(size, stream.length));
  }

  // Searches the flat list and ignores the tree links, so the first stream of that name wins, in
  // whichever storage it lies.
  const find = (name: string) =>
    directory.find((entry) => entry.type === STREAM && entry.name.toLowerCase() === name.toLowerCase());

  return {
    has: (name) => find(name) !== undefined,
    stream(name) {
      const entry = find(name);
      if (!entry) return null;
      // A stream of exactly the cutoff size lies in whole sectors; `writeCompoundFile` draws the
      // same border.
      return entry.size < cutoff ? readMini(entry) : readChain(entry.start, entry.size);
    },
  };
}

function readDirectory(bytes: Bytes): DirectoryEntry[] {
  const view = new DataView(bytes.buffer);
  const entries: DirectoryEntry[] = [];
  for (let at = 0; at + ENTRY_SIZE <= bytes.length; at += ENTRY_SIZE) {
    // The stored length counts the two bytes of the closing zero. The clamp keeps a wrong length
    // within the 64 bytes of the name field.
    const nameBytes = Math.min(64, Math.max(0, u16(view, at + 64) - 2));
    entries.push({
      name: new TextDecoder('utf-16le').decode(bytes.subarray(at, at + nameBytes)),
      type: bytes[at + 66]!,
      start: u32(view, at + 116),
      size: u32(view, at + 120),
    });
  }
  return entries;
}

/** The pieces in one, cut to `size`. */
function join(pieces: readonly Uint8Array[], size: number): Bytes {
  const total = pieces.reduce((sum, piece) => sum + piece.length, 0);
  // Too few pieces give a shorter result, not one padded with zeros.
  const bytes = new Uint8Array(Math.min(total, size));
  let at = 0;
  for (const piece of pieces) {
    // The last piece is cut to the room left, as `set` throws when its source is too long.
    bytes.set(piece.subarray(0, bytes.length - at), at);
    at += piece.length;
    if (at >= bytes.length) break;
  }
  return bytes;
}

/* ------------------------------------------------------------------ writing */

const SECTOR = 512;
const MINI_SECTOR = 64;
const MINI_CUTOFF = 4096;
const PER_SECTOR = SECTOR / 4;

/** Joins 32-bit numbers, and texts with their length before them. */
function record(...fields: (number | string)[]): Bytes {
  const bytes: number[] = [];
  const push = (value: number, size: number) => {
    // Lowest byte first, as everywhere in these files.
    for (let byte = 0; byte < size; byte++) bytes.push((value >>> (byte * 8)) & 255);
  };
  for (const field of fields) {
    if (typeof field === 'number') {
      push(field, 4);
    } else {
      // The length is in bytes and leaves out the padding: 25 letters are stored as 50, then two
      // zeros fill up to 52.
      push(field.length * 2, 4);
      for (const char of field) push(char.charCodeAt(0), 2);
      while (bytes.length % 4 > 0) bytes.push(0);
    }
  }
  return Uint8Array.from(bytes);
}

const VERSION_1 = [1, 1, 1];
const SPACE = 'StrongEncryptionDataSpace';
const TRANSFORM = 'StrongEncryptionTransform';

/** The fixed records that say: the stream EncryptedPackage went through the standard encryption (MS-OFFCRYPTO). */
const DATASPACE_STREAMS = {
  version: record('Microsoft.Container.DataSpaces', ...VERSION_1),
  map: record(8, 1, 104, 1, 0, 'EncryptedPackage', SPACE),
  definition: record(8, 1, TRANSFORM),
  primary: record(
    88,
    1,
    '{FF9A3F03-56EF-4613-BDD5-5A41C1D07246}',
    'Microsoft.Container.EncryptionTransform',
    ...VERSION_1,
    0,
    0,
    0,
    4,
  ),
};

/**
 * Storages have a `child` and no `content`; `left` and `right` link entries of the same storage as
 * a search tree.
 */
interface WrittenEntry {
  name: string;
  type: number;
  left?: number;
  right?: number;
  child?: number;
  content?: Uint8Array;
}

/** The directory of an encrypted package. Links are positions in this list. */
const directoryOf = (encryptionInfo: Uint8Array, encryptedPackage: Uint8Array): WrittenEntry[] => [
  { name: 'Root Entry', type: ROOT, child: 1 },
  { name: 'EncryptionInfo', type: STREAM, left: 2, right: 3, content: encryptionInfo },
  { name: '\u0006DataSpaces', type: STORAGE, child: 5 },
  { name: 'EncryptedPackage', type: STREAM, content: encryptedPackage },
  { name: 'Version', type: STREAM, content: DATASPACE_STREAMS.version },
  { name: 'DataSpaceMap', type: STREAM, left: 4, right: 6, content: DATASPACE_STREAMS.map },
  { name: 'DataSpaceInfo', type: STORAGE, right: 8, child: 7 },
  { name: SPACE, type: STREAM, content: DATASPACE_STREAMS.definition },
  { name: 'TransformInfo', type: STORAGE, child: 9 },
  { name: TRANSFORM, type: STORAGE, child: 10 },
  { name: '\u0006Primary', type: STREAM, content: DATASPACE_STREAMS.primary },
];

/** How many sectors the two tables take that list all sectors, themselves included. */
function tableSizes(others: number): { fat: number; difat: number } {
  // The tables also list their own sectors, so the sizes are repeated until they settle. With
  // 19,540 other sectors the passes give 153 and 1, then 154 and 1, then the same again.
  let sizes = { fat: 1, difat: 0 };
  for (;;) {
    const fat = Math.ceil((sizes.difat + sizes.fat + others) / PER_SECTOR);
    const difat = Math.ceil(Math.max(0, fat - HEADER_FATS) / (PER_SECTOR - 1));
    if (fat === sizes.fat && difat === sizes.difat) return sizes;
    sizes = { fat, difat };
  }
}

/** The container of an encrypted package. */
export function writeCompoundFile(encryptionInfo: Uint8Array, encryptedPackage: Uint8Array): Bytes {
  const entries = directoryOf(encryptionInfo, encryptedPackage);
  // Positions match `entries`, and storages keep 0.
  const starts = entries.map(() => 0);

  const miniTable: number[] = [];
  const small: { content: Uint8Array; start: number }[] = [];
  const large: { content: Uint8Array; entry: number }[] = [];
  entries.forEach(({ content }, entry) => {
    if (!content) return;
    if (content.length >= MINI_CUTOFF) {
      large.push({ content, entry });
      return;
    }
    // Taken before the chain is added, because `appendChain` gives an end mark instead of a
    // position for empty content.
    const start = miniTable.length;
    starts[entry] = appendChain(miniTable, Math.ceil(content.length / MINI_SECTOR));
    small.push({ content, start });
  });
  const miniSize = miniTable.length * MINI_SECTOR;

  const directorySectors = Math.ceil((entries.length * ENTRY_SIZE) / SECTOR);
  const miniTableSectors = Math.ceil(miniTable.length / PER_SECTOR);
  const miniSectors = Math.ceil(miniSize / SECTOR);
  const largeSectors = large.reduce((sum, { content }) => sum + Math.ceil(content.length / SECTOR), 0);
  const tables = tableSizes(directorySectors + miniTableSectors + miniSectors + largeSectors);

  // The table's order is the file's layout: whatever is appended next gets the next sector. The
  // two tables come first, then the directory, the mini table, the mini stream and the large
  // streams.
  const fat = [
    ...Array.from({ length: tables.difat }, () => DIFAT_SECTOR),
    ...Array.from({ length: tables.fat }, () => FAT_SECTOR),
  ];
  const directoryStart = appendChain(fat, directorySectors);
  const miniTableStart = appendChain(fat, miniTableSectors);
  const miniStart = appendChain(fat, miniSectors);
  for (const { content, entry } of large) starts[entry] = appendChain(fat, Math.ceil(content.length / SECTOR));
  // The root entry points to the mini stream, where `readMini` looks for it.
  starts[0] = miniStart;

  // Needs the finished table, as its length is the number of sectors after the header.
  const file = new Uint8Array(SECTOR * (1 + fat.length));
  const view = new DataView(file.buffer);
  const at = (sector: number) => SECTOR * (sector + 1);
  const putNumbers = (from: number, numbers: readonly number[], count: number) => {
    // Slots beyond the given numbers are marked free; left at zero they would point to sector 0.
    for (let index = 0; index < count; index++) view.setUint32(from + index * 4, numbers[index] ?? FREE_SECTOR, true);
  };

  const fatSectors = Array.from({ length: tables.fat }, (_, index) => tables.difat + index);
  file.set(SIGNATURE);
  view.setUint16(24, 0x3e, true);
  view.setUint16(26, 3, true);
  view.setUint16(28, 0xfffe, true);
  // Exponents of SECTOR and MINI_SECTOR, to be changed together with them.
  view.setUint16(30, 9, true);
  view.setUint16(32, 6, true);
  view.setUint32(44, tables.fat, true);
  view.setUint32(48, directoryStart, true);
  view.setUint32(56, MINI_CUTOFF, true);
  view.setUint32(60, miniTableStart, true);
  view.setUint32(64, miniTableSectors, true);
  view.setUint32(68, tables.difat > 0 ? 0 : END_OF_CHAIN, true);
  view.setUint32(72, tables.difat, true);
  putNumbers(76, fatSectors, HEADER_FATS);
  for (let sector = 0; sector < tables.difat; sector++) {
    // Each extra sector lists 127 table sectors and keeps its last number for the link. With 154
    // table sectors the header lists 109 and the first extra sector 45.
    const from = HEADER_FATS + sector * (PER_SECTOR - 1);
    putNumbers(at(sector), fatSectors.slice(from, from + PER_SECTOR - 1), PER_SECTOR - 1);
    view.setUint32(at(sector + 1) - 4, sector + 1 < tables.difat ? sector + 1 : END_OF_CHAIN, true);
  }

  putNumbers(at(tables.difat), fat, tables.fat * PER_SECTOR);
  // Without mini sectors the start is an end mark, far outside the file.
  if (miniTableSectors > 0) putNumbers(at(miniTableStart), miniTable, miniTableSectors * PER_SECTOR);
  // The mini stream's sectors lie in one run, so a mini sector's place is plain arithmetic.
  for (const { content, start } of small) file.set(content, at(miniStart) + start * MINI_SECTOR);
  for (const { content, entry } of large) file.set(content, at(starts[entry]!));

  // Fills whole sectors: 11 entries take three, and the twelfth slot gets only its empty links.
  for (let slot = 0; slot < directorySectors * (SECTOR / ENTRY_SIZE); slot++) {
    const from = at(directoryStart) + slot * ENTRY_SIZE;
    const { left, right, child, ...entry } = entries[slot] ?? {};
    putNumbers(from + 68, [left ?? NO_STREAM, right ?? NO_STREAM, child ?? NO_STREAM], 3);
    if (!('name' in entry)) continue;
    Array.from(entry.name, (char, index) => view.setUint16(from + index * 2, char.charCodeAt(0), true));
    // Counts the closing zero, which `readDirectory` takes off again.
    view.setUint16(from + 64, (entry.name.length + 1) * 2, true);
    file[from + 66] = entry.type;
    file[from + 67] = 1;
    view.setUint32(from + 116, starts[slot]!, true);
    // The root's size is that of the whole mini stream, in full mini sectors.
    view.setUint32(from + 120, slot === 0 ? miniSize : (entry.content?.length ?? 0), true);
  }
  return file;
}

/** Adds a chain of `count` sectors to a table and gives its start. */
function appendChain(table: number[], count: number): number {
  if (count === 0) return END_OF_CHAIN;
  const start = table.length;
  // In a table of 3, a chain of 3 adds 4, 5 and the end mark, and starts at 3.
  for (let index = 1; index < count; index++) table.push(start + index);
  table.push(END_OF_CHAIN);
  return start;
}
