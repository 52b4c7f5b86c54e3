/** The platform reads all encodings but writes only UTF-8. The others are turned round from what it reads. */

type Table = Map<string, readonly number[]>;

const tables = new Map<string, Table>();

const BYTES = Array.from({ length: 256 }, (_, byte) => byte);

function singleBytes(encoding: string): Table {
  const decoder = new TextDecoder(encoding);
  return new Map(BYTES.map((byte) => [decoder.decode(Uint8Array.of(byte)), [byte]]));
}

function chinese(): Table {
  const decoder = new TextDecoder('gb18030');
  const table: Table = new Map(BYTES.slice(0, 128).map((byte) => [String.fromCharCode(byte), [byte]]));
  const add = (...bytes: number[]) => {
    const text = decoder.decode(Uint8Array.from(bytes));
    if (!text.includes('\ufffd') && !table.has(text)) table.set(text, bytes);
  };
  for (const lead of BYTES.slice(0x81, 0xff))
    for (const trail of BYTES.slice(0x40, 0xff)) if (trail !== 0x7f) add(lead, trail);
  for (const first of BYTES.slice(0x81, 0x85)) {
    for (const second of BYTES.slice(0x30, 0x3a)) {
      for (const third of BYTES.slice(0x81, 0xff))
        for (const fourth of BYTES.slice(0x30, 0x3a)) add(first, second, third, fourth);
    }
  }
  return table;
}

/** Characters beyond the first plane are numbered through from here. */
function supplementary(character: string): number[] {
  let rest = (character.codePointAt(0) ?? 0x10000) - 0x10000;
  const fourth = rest % 10;
  rest = Math.floor(rest / 10);
  const third = rest % 126;
  rest = Math.floor(rest / 126);
  return [0x90 + Math.floor(rest / 10), 0x30 + (rest % 10), 0x81 + third, 0x30 + fourth];
}

/** Whether the encoding has all characters of the text. */
export function canEncode(text: string, encoding: string): boolean {
  if (encoding !== 'windows-1252') return true;
  const table = tableOf(encoding);
  return Array.from(text).every((character) => table.has(character));
}

function tableOf(encoding: string): Table {
  const known = tables.get(encoding);
  if (known) return known;
  const table = encoding === 'gb18030' ? chinese() : singleBytes(encoding);
  tables.set(encoding, table);
  return table;
}

/** `marked` puts the mark of the encoding in front. A text that the encoding lacks characters for becomes UTF-8. */
export function encodeText(text: string, encoding: string, marked: boolean): Uint8Array<ArrayBuffer> {
  if (encoding.startsWith('utf-16')) {
    const units = (marked ? '\ufeff' : '') + text;
    const bytes = new Uint8Array(units.length * 2);
    const view = new DataView(bytes.buffer);
    for (let i = 0; i < units.length; i++) view.setUint16(i * 2, units.charCodeAt(i), encoding === 'utf-16le');
    return bytes;
  }
  if (encoding === 'utf-8' || !canEncode(text, encoding)) {
    return new TextEncoder().encode((marked || encoding !== 'utf-8' ? '\ufeff' : '') + text);
  }
  const table = tableOf(encoding);
  return Uint8Array.from(Array.from(text).flatMap((character) => table.get(character) ?? supplementary(character)));
}
