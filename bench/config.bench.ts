import { globToRegExp } from '../src/common/glob.ts';
import { redactSecrets } from '../src/platform/foundation/config/redact.ts';
import { compare, size } from './measure.ts';

const ROUNDS = size(200, 1);

/** Ten times the text may cost twelve times as much. */
function linear(name: string, unit: string, work: (text: string) => unknown): Promise<void> {
  const over = (length: number) => {
    const text = unit.repeat(length / unit.length);
    return () => Array.from({ length: ROUNDS }, () => work(text));
  };
  return compare(`${name}, 100 KB against 10 KB`, { target: 12, ours: over(100_000), reference: over(10_000) });
}

await linear('Redact hostile names and proxies', '//api_private', (text) =>
  redactSecrets({ [text]: 'x', http_proxy: text }),
);

const glob = globToRegExp('*a*a*a*b');
await linear('Match a glob that nearly fits', 'a', (text) => glob.test(text));
