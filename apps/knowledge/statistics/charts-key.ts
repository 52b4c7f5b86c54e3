/** All that the charts of the statistics are drawn from. */
export interface ChartInputs {
  kb?: string;
  all?: boolean;
  lang?: string;
  /** The word cloud's choice of parts of speech. */
  cloudOn?: boolean;
  cloudKeep?: readonly string[];
  cloudTagN?: number;
  stats?: object | null;
  tree?: object | null;
}

/** Two of these in a row mean that the charts can stay. It is short, however long the statistics are. */
export function statChartsKey(inputs: ChartInputs): string {
  const { kb = '', all = false, lang = '', cloudOn = false, cloudKeep = [], cloudTagN = 0 } = inputs;
  const { stats = null, tree = null } = inputs;
  const text = JSON.stringify([kb, all, lang, cloudOn, cloudKeep, cloudTagN, stats, tree]);
  let [a, b] = [0x811c9dc5, 5381];
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    a = Math.imul(a ^ code, 0x01000193);
    b = Math.imul(b, 33) ^ code;
  }
  return [text.length, a >>> 0, b >>> 0].join(':');
}
