/** The encodings of character sets, by their numbers. */
const CHARSETS: Record<number, string> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gbk',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  177: 'windows-1255',
  178: 'windows-1256',
  186: 'windows-1257',
  204: 'windows-1251',
  222: 'windows-874',
  238: 'windows-1250',
};

/** Fonts that tell what their texts are written in when the character set doesn't. */
const FACES: readonly [RegExp, string][] = [
  [/YaHei|SimSun|SimHei|KaiTi|FangSong|DengXian|NSimSun/i, 'gbk'],
  [/MingLiU|JhengHei/i, 'big5'],
  [/MS Gothic|MS PGothic|MS Mincho|MS PMincho|Meiryo|Yu Gothic|Yu Mincho|MS UI Gothic/i, 'shift_jis'],
  [/Gulim|Dotum|Batang|Gungsuh|Malgun/i, 'euc-kr'],
];

export function decodeAnsiText(bytes: Uint8Array, charset = 0, face = ''): string {
  const guessed =
    charset <= 1 && bytes.some((byte) => byte > 127) ? FACES.find(([fonts]) => fonts.test(face))?.[1] : undefined;
  return new TextDecoder(guessed ?? CHARSETS[charset] ?? 'windows-1252').decode(bytes);
}

export function upToZero(bytes: Uint8Array): Uint8Array {
  const end = bytes.indexOf(0);
  return end < 0 ? bytes : bytes.subarray(0, end);
}
