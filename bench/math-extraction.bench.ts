import { protectMath } from '../web/services/markdown/math-segments.ts';
import { compare, size } from './measure.ts';

const count = size(100_000, 100);

for (const opener of ['\\( a ', '\\[ a ', '$a ', '\n \n']) {
  const [few, many] = [opener.repeat(count), opener.repeat(10 * count)];
  await compare(`Ten times the unclosed ${JSON.stringify(opener)}`, {
    target: 15,
    ours: () => protectMath(many, []),
    reference: () => protectMath(few, []),
  });
}
