import { SSF } from '@e965/xlsx';
import { text } from '../src/common/number-formats/format-value.ts';
import { compare, size } from './measure.ts';

const CODES = `General|0|0.00|#,##0|#,##0.00|0%|0.00E+00|m/d/yyyy|h:mm|"$"#,##0.00_);[Red]\\("$"#,##0.00\\)|# ?/?|
  _(* #,##0.00_);_(* \\(#,##0.00\\);_(* "-"??_);_(@_)`.split(/\|\s*/);

const values = Array.from({ length: size(200_000, 1000) }, (_, at) => ((at * 48_271) % 2_000_003) / (at % 7 || 100));
const run = (format: (code: string, value: number) => string) => () => {
  let length = 0;
  values.forEach((value, at) => (length += format(CODES[at % CODES.length]!, value).length));
  return length;
};

await compare(`Format ${values.length} values with ${CODES.length} codes`, {
  target: 1,
  ours: run(text),
  reference: run((code, value) => SSF.format(code, value) as string),
});
