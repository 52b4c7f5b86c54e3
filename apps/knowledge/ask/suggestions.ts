const ASK_SUGG_MAX = 3;
const ASK_SUGG_HOT_MAX = 2;
/** What people search for often is only worth a question while it is short. */
const ASK_SUGG_QUERY_MAX = 22;
const ASK_SUGG_PIN_TITLE_MAX = 12;

const oneLine = (text: string) => text.replaceAll(/\s+/g, ' ').trim();
export const suggestionKey = (text: string) => text.trim().toLowerCase();

function clipAskSugg(text: string, max: number): string {
  const line = oneLine(text);
  return line.length > max ? `${line.slice(0, max).trimEnd()}…` : line;
}

interface Sources {
  /** Searched for often, the most frequent first. */
  hot?: readonly { query: string }[];
  pinnedTitles?: readonly string[];
  hasEntries?: boolean;
  starters?: readonly string[];
  /** Holds "{title}". */
  pinTemplate?: string;
  hidden?: readonly string[];
}

/** Questions to begin with. One that the user has closed leaves its place empty. */
export function buildAskSuggestions(sources: Sources): string[] {
  const { hot = [], pinnedTitles = [], hasEntries = false, starters = [], pinTemplate = '', hidden = [] } = sources;
  if (!hasEntries) return [];
  const closed = new Set(hidden.map(suggestionKey));
  const taken = new Map<string, string>();
  const add = (candidate: string): void => {
    const text = oneLine(candidate);
    const key = suggestionKey(text);
    if (key && taken.size < ASK_SUGG_MAX && !taken.has(key)) taken.set(key, text);
  };

  for (const { query } of hot) {
    if (taken.size < ASK_SUGG_HOT_MAX && oneLine(query).length <= ASK_SUGG_QUERY_MAX) add(query);
  }
  const pinned = pinnedTitles.find((title) => title.trim());
  if (pinned) add(pinTemplate.replaceAll('{title}', () => clipAskSugg(pinned, ASK_SUGG_PIN_TITLE_MAX)));
  starters.forEach(add);
  return [...taken].filter(([key]) => !closed.has(key)).map(([, text]) => text);
}
