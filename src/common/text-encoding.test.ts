/*
 * Checks the guessed encoding and the decoded text of each sample together, so that a right name
 * with wrong text fails as well.
 */
import { expect, test } from 'vitest';
import { decodeUnlabelled, guessEncoding } from './text-encoding.ts';

const CHINESE = '今年的预算是 1250 万元，由 Berta 负责。';
/**
 * CHINESE in GB18030. The space has to go before parsing, as Buffer stops reading hex at the first
 * other character.
 */
const GB18030 = Buffer.from(
  'bdf1c4eab5c4d4a4cbe3cac7203132353020cdf2d4aaa3acd3c9204265727461 20b8bad4f0a1a3'.replaceAll(' ', ''),
  'hex',
);

// The second row lacks the last byte of its full stop: strict decoding fails, but one replacement
// character among many Chinese ones still leaves it UTF-8. UTF-16 without a mark is told by zeros
// beside Latin letters, or by control bytes in Chinese.
test.each([
  ['utf-8', Buffer.from(CHINESE), CHINESE],
  ['utf-8', Buffer.from(CHINESE).subarray(0, -1), `${CHINESE.slice(0, -1)}\ufffd`],
  ['gb18030', GB18030, CHINESE],
  ['utf-16le', Buffer.from(`\ufeff${CHINESE}`, 'utf16le'), CHINESE],
  ['utf-16be', Buffer.from('plain letters', 'utf16le').swap16(), 'plain letters'],
  ['utf-16le', Buffer.from('会议纪要', 'utf16le'), '会议纪要'],
  [
    'utf-16be',
    Buffer.from('会议由王小明主持，\n下午三点开始。', 'utf16le').swap16(),
    '会议由王小明主持，\n下午三点开始。',
  ],
  ['windows-1252', Buffer.from('Déjà vu à Genève, « très cher »', 'latin1'), 'Déjà vu à Genève, « très cher »'],
  ['windows-1252', Buffer.from('Größe über 5 Ä', 'latin1'), 'Größe über 5 Ä'],
  ['big5', Buffer.from('b77cc4b3b04fbffda147a455b667a440ab65a65ec2d0', 'hex'), '會議記錄：下週一前回覆'],
  ['shift_jis', Buffer.from('89ef8b6382cd96be93fa82c582b7', 'hex'), '会議は明日です'],
  ['euc-kr', Buffer.from('bfc0b4c3c0ba20bfb9bbeac0bb20b3edc0c7', 'hex'), '오늘은 예산을 논의'],
  ['windows-1251', Buffer.from('cff0eef2eeeaeeeb20f1eee1f0e0ede8ff2c203520ece0ff', 'hex'), 'Протокол собрания, 5 мая'],
  ['koi8-r', Buffer.from('f0d2c9d7c5d42c20cdc9d221', 'hex'), 'Привет, мир!'],
  ['utf-8', Buffer.alloc(0), ''],
])('%s is recognised', (encoding, bytes, text) => {
  expect([guessEncoding(bytes), decodeUnlabelled(bytes)]).toEqual([encoding, text]);
});
