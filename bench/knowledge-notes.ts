// Notes in English and Chinese for the knowledge benchmarks, the same in every run.
import { size } from './measure.ts';

let seed = 1;
export const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
/** A few words are common and most are rare, as in real text. */
const rank = (of: number) => Math.floor(of ** random());
const english = () =>
  rank(20_000)
    .toString(10)
    .replace(/\d/g, (digit) => 'bakemitosu'.charAt(Number(digit))) + 'n';
const chinese = () => String.fromCharCode(0x4e00 + rank(3000), 0x4e00 + rank(3000));

export const notes = Array.from({ length: size(10_000, 50) }, (_, n) => ({
  id: `n${n}`,
  title: `Note ${n}`,
  tags: [`topic/${english()}`],
  body: `common ${Array.from({ length: 80 }, english).join(' ')}\n\n${Array.from({ length: 30 }, chinese).join('')}。`,
}));
