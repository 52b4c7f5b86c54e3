export interface Hunk {
  type: 'same' | 'add' | 'del';
  line: string;
}

export interface LineDiff {
  added: number;
  removed: number;
  hunks: Hunk[];
}

/** Above this many pairs of lines the table would take too much memory, and no lines are aligned. */
const MAX_LINE_PAIRS = 4_000_000;

/** Gives the length of the longest subsequence that `a` from `i` on and `b` from `j` on have in common. */
function commonLengths(a: string[], b: string[]): (i: number, j: number) => number {
  const width = b.length + 1;
  const table = new Uint32Array((a.length + 1) * width);
  const common = (i: number, j: number) => table[i * width + j] ?? 0;
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = b.length - 1; j >= 0; j--) {
      table[i * width + j] = a[i] === b[j] ? common(i + 1, j + 1) + 1 : Math.max(common(i + 1, j), common(i, j + 1));
    }
  }
  return common;
}

export function lineDiff(before = '', after = ''): LineDiff {
  const [a, b] = [before.split('\n'), after.split('\n')];
  const hunks: Hunk[] = [];
  const push = (type: Hunk['type'], line = '') => hunks.push({ type, line });
  let i = 0;
  let j = 0;
  if (a.length * b.length <= MAX_LINE_PAIRS) {
    const common = commonLengths(a, b);
    while (i < a.length && j < b.length) {
      if (a[i] === b[j]) {
        push('same', a[i++]);
        j++;
      } else if (common(i + 1, j) >= common(i, j + 1)) push('del', a[i++]);
      else push('add', b[j++]);
    }
  }
  while (i < a.length) push('del', a[i++]);
  while (j < b.length) push('add', b[j++]);
  const same = hunks.filter(({ type }) => type === 'same').length;
  return { added: b.length - same, removed: a.length - same, hunks };
}

const PREFIXES = { same: '  ', add: '+ ', del: '- ' };

/** The changes with `context` lines around each; `…` stands for what is left out. */
export function renderDiff({ hunks }: LineDiff, context = 2): string {
  const lines: string[] = [];
  for (const [at, { type, line }] of hunks.entries()) {
    const near = hunks.slice(Math.max(0, at - context), at + context + 1);
    if (near.some((hunk) => hunk.type !== 'same')) lines.push(PREFIXES[type] + line);
    else if (lines.at(-1) !== '…') lines.push('…');
  }
  return lines.join('\n');
}
