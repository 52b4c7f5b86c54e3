import JSON5 from 'json5';

/** In a chart these lead elsewhere at a click, or put HTML outside the document. */
const DROPPED = new Set(['link', 'sublink', 'appendTo', 'appendToBody', '__proto__', 'extraCssText', 'className']);

/**
 * The record that the text of a chart or waveform stands for. People write it as JavaScript; a program in it would run
 * with the reader's rights, so only data passes. Throws at anything else.
 */
export function readRecord(source: string): object {
  const record: unknown = JSON5.parse(source.trim().replace(/;$/, ''));
  if (typeof record !== 'object' || !record) throw new TypeError('Not a record');
  return record;
}

export function chartOptions(source: string): object {
  const options = JSON5.parse<object>(JSON.stringify(readRecord(source)), (key: string, value: unknown) => {
    if (DROPPED.has(key)) return undefined;
    // Tool tips are HTML; drawn as text they need no trust.
    if (key === 'formatter' && typeof value === 'string') return value.replace(/<br\s*\/?>/gi, '\n');
    return value;
  });
  return { ...options, ...tooltipAsText(options) };
}

function tooltipAsText(options: object): object {
  const tooltip: unknown = 'tooltip' in options ? options.tooltip : undefined;
  if (!tooltip) return {};
  const asText = (tip: unknown) => ({ ...Object(tip), renderMode: 'richText' });
  return { tooltip: Array.isArray(tooltip) ? tooltip.map(asText) : asText(tooltip) };
}

/** A mind map written as a list, which the library has turned into `tree`. */
export function mindMapOptions(tree: unknown, dark: boolean): object {
  const label = dark
    ? { backgroundColor: '#2b313b', borderColor: '#4a5361', color: '#e9ecf1' }
    : { backgroundColor: '#f6f8fa', borderColor: '#d1d5da', color: '#454d57' };
  return {
    series: [
      {
        type: 'tree',
        data: [tree],
        initialTreeDepth: -1,
        roam: 'move',
        symbolSize: 6,
        itemStyle: { borderWidth: 0, color: '#4285f4' },
        lineStyle: { color: label.borderColor },
        label: { ...label, borderRadius: 5, borderWidth: 0.5, lineHeight: 20, padding: [0, 6], position: 'right' },
      },
    ],
  };
}
