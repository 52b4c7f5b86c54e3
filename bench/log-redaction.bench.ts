import { redactResource } from '../src/platform/foundation/log/redaction.ts';
import { report, size, time } from './measure.ts';

/** An opening and what is repeated after it: near-matches, which a careless pattern retries from every start. */
const HOSTILE: [opening: string, unit: string][] = [
  ['', 'a'],
  ['', 'A_'],
  ['', 'sk--'],
  ['', 'eyJ-'],
  ['', 'a://b:'],
  ['', '-----BEGIN PRIVATE KEY-----'],
  ['', 'set "A'],
  ['', 'key="'],
  ['', 'mysql '],
  ['', 'curl -u '],
  ['', 'redis-cli '],
  ['', 'net user "\\'],
  ['', '["a",'],
  ['token', ' '],
  ['Bearer', ' '],
  ['sshpass -p', ' '],
  ['net user ', 'a'],
  ['curl -u ', '":'],
  ['{"a":"', 'token=x '],
];

/** The best time of the strictest redaction, which begins with that of every log line. Medians are too noisy here. */
async function cost(length: number, [opening, unit]: [string, string]): Promise<number> {
  const text = opening + unit.repeat(length / unit.length);
  let best = Infinity;
  for (let run = 0; run < size(50, 1); run++) best = Math.min(best, await time(() => redactResource(text), 1));
  return best;
}

const total = { ours: 0, reference: 0 };
let worst = { ours: 0, reference: 1 };
for (const input of HOSTILE) {
  const figures = { reference: await cost(size(10_000, 100), input), ours: await cost(size(100_000, 1000), input) };
  total.ours += figures.ours;
  total.reference += figures.reference;
  if (figures.ours / figures.reference > worst.ours / worst.reference) worst = figures;
}
report('Redact 100 KB of hostile text against 10 KB, all inputs', { ...total, target: 12 });
report('Redact 100 KB of hostile text against 10 KB, the worst input', { ...worst, target: 12 });
