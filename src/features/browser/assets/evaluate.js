/**
 * Runs `expression` as a top-level script of the page and answers its value as text. A long text stays in the page, to
 * be fetched in slices.
 */
export default async function evaluate({ expression, inlineLimit, previewLength }) {
  // oxlint-disable-next-line no-eval -- Running the caller's code is the purpose. Called indirectly, it is global.
  const run = globalThis.eval;
  try {
    run('0');
  } catch {
    // Tried apart, so that this answer proves that none of the expression has run.
    return { kind: 'forbidden' };
  }

  function textOf(value) {
    if (typeof value === 'string') return value;
    try {
      return JSON.stringify(value, null, 2) ?? String(value);
    } catch {
      return String(value);
    }
  }

  try {
    const text = textOf(await run(expression));
    if (text.length <= inlineLimit) return { kind: 'whole', text };
    globalThis.__ostrelEval = text;
    return { kind: 'long', text: text.slice(0, previewLength), total: text.length };
  } catch (error) {
    return { kind: 'failed', text: String(error?.message || error) };
  }
}
