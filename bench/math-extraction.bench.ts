import { protectMath } from '../web/services/markdown/math-segments.ts';
import { clock, inTurns, report, size } from './measure.ts';

const count = size(100_000, 100);

for (const opener of ['\\( a ', '\\[ a ', '$a ', '\n \n']) {
  const [few, many] = [opener.repeat(count), opener.repeat(10 * count)];
  // The short text ten times over, so that both samples last as long and leave as much garbage.
  const short = () => Array.from({ length: 10 }, () => protectMath(few, []));
  const times = await inTurns({ ours: () => clock(() => protectMath(many, [])), tenfold: () => clock(short) }, 9);
  report(`Ten times the unclosed ${JSON.stringify(opener)}`, {
    ours: times.ours,
    reference: times.tenfold / 10,
    target: 15,
  });
}
