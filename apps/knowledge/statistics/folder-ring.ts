// How documents are spread over the folders, or over the knowledge bases: a ring, or two when small folders would
// vanish in one.

import { escapeHtml } from '../../../src/common/escape-html.ts';
import { clipLabel } from '../links/related-chart.ts';
import { DASH_CHART_INK } from './chart-skin.ts';

/**
 * The most slices that keep their own name; in two rings, folders and their children compete for
 * these places together.
 */
const FOLDER_KEEP = 8;
/** Smaller ones are counted together. */
const FOLDER_MIN_SHARE = 0.01;
/**
 * Sums and differences of fractions can leave a tiny remainder. Up to this size it counts as zero
 * and gets no slice.
 */
const NOTHING = 1e-9;

export interface FolderNode {
  name: string;
  /** A document. */
  id?: string;
  /** A knowledge base. */
  path?: string;
  /** The documents in it, itself included. */
  value: number;
  children?: readonly FolderNode[];
}

interface FolderSlice extends Omit<FolderNode, 'children'> {
  /** All that is too small for a slice of its own. */
  bucket?: true;
  /** Fills the outer ring where a folder has no part to name. */
  gap?: true;
}

interface TreeLike {
  id?: string;
  title?: string;
  descendants?: number;
  children?: readonly TreeLike[];
}

/**
 * Each node counts itself and all below it: a node with two leaves has 1 + (1 + 1) = 3. A given
 * `descendants`, even 0, is preferred to the sum of the children.
 */
export function treeSunburst({ children = [] }: TreeLike): FolderNode[] {
  return children.map((node) => {
    const { id = '', title, descendants } = node;
    const parts = treeSunburst(node);
    const below = descendants ?? parts.reduce((sum, { value }) => sum + value, 0);
    return { name: title || id, id, value: 1 + below, ...(parts.length > 0 && { children: parts }) };
  });
}

export function formatShare(value: number, total: number): string {
  // Put this way round, the test also catches NaN. Otherwise 1 of 3 gives "33.3%", and 1 of 2000,
  // which is 0.05 percent, gives "<0.1%".
  if (!(value > 0 && total > 0)) return '0%';
  const percent = (value / total) * 100;
  return percent >= 0.1 ? `${percent.toFixed(1)}%` : '<0.1%';
}

const inChinese = new Intl.Collator('zh');
/**
 * Name and id settle ties, so folders of equal size do not depend on the order they came in.
 */
const compareFolder = (a: FolderNode, b: FolderNode) =>
  b.value - a.value || inChinese.compare(a.name, b.name) || inChinese.compare(a.id ?? '', b.id ?? '');

/**
 * Negative values and NaN count as zero, so that one bad node cannot spoil the sums.
 */
const valueOf = ({ value }: FolderNode) => (value > 0 ? value : 0);
const sumOf = (nodes: readonly FolderNode[]) => nodes.reduce((sum, node) => sum + valueOf(node), 0);

/**
 * Of a total of 500, a folder of 5 just reaches the smallest share and one of 4 does not. The cut
 * to the largest few comes after sorting.
 */
const keptNodes = <Node extends FolderNode>(nodes: readonly Node[], total: number) =>
  nodes
    .filter((node) => valueOf(node) > 0 && valueOf(node) / total >= FOLDER_MIN_SHARE)
    .toSorted(compareFolder)
    .slice(0, FOLDER_KEEP);

/**
 * The value is passed separately because a folder's slice can be smaller than the folder itself,
 * see `nestSlices`.
 */
const sliceOf = ({ name, id, path }: FolderNode, value: number): FolderSlice => ({
  name,
  value,
  ...(id && { id }),
  ...(path && { path }),
});

/**
 * Works out the single ring first and returns it unless a second ring would name something more.
 * Only the top folders and their direct children are considered.
 */
export function pickFolderSlices(tops: readonly FolderNode[], { otherLabel }: { otherLabel: string }) {
  const total = sumOf(tops);
  const pool = tops.flatMap((top) => [top, ...(top.children ?? [])]);
  const bucketOf = (value: number): FolderSlice[] =>
    value > NOTHING ? [{ name: otherLabel, value, bucket: true }] : [];

  const kept = keptNodes(tops, total);
  // What the kept folders do not cover goes into the bucket: with 60 and 30 kept of 100 it holds
  // 10.
  const ring = [...kept.map((node) => sliceOf(node, valueOf(node))), ...bucketOf(total - sumOf(kept))];
  const single = {
    total,
    mode: 'ring' as const,
    ring,
    inner: [],
    outer: [],
    center: ring.find(({ bucket }) => !bucket),
  };
  if (total === 0 || pool.length <= FOLDER_KEEP) return single;

  // The set holds the node objects themselves, so `nestSlices` has to test the same objects and
  // not copies.
  const named = new Set(keptNodes(pool, total));
  // If no child earned a place, an outer ring would have no folder to name.
  if (tops.every((top) => !top.children?.some((child) => named.has(child)))) return single;
  return { ...single, mode: 'nest' as const, ...nestSlices(tops, named, bucketOf) };
}

/**
 * Both rings have to add up to the same total in the same order, or the parts would not lie beside
 * their folder. So each group's parts and gap make up its inner slice, and both rings end with the
 * same bucket.
 */
function nestSlices(
  tops: readonly FolderNode[],
  named: ReadonlySet<FolderNode>,
  bucketOf: (value: number) => FolderSlice[],
): { inner: FolderSlice[]; outer: FolderSlice[] } {
  const groups: { slice: FolderSlice; parts: FolderNode[] }[] = [];
  let other = 0;
  for (const top of tops) {
    const children = top.children ?? [];
    const parts = children.filter((child) => named.has(child)).toSorted(compareFolder);
    // Children at least as large as the folder around them leave nothing of it to show.
    const whole = parts.filter((part) => valueOf(part) >= valueOf(top));
    if (whole.length > 0) {
      // It only wraps one big folder, which takes its place.
      groups.push(...whole.map((part) => ({ slice: sliceOf(part, valueOf(part)), parts: [] })));
      other += Math.max(0, valueOf(top) - sumOf(whole));
    } else if (named.has(top)) {
      // Unnamed children move from their folder to the bucket. A folder of 50 with a named child
      // of 30 and an unnamed one of 5 gets a slice of 45, a gap of 15 beside the child, and adds 5
      // to the bucket.
      const unnamed = sumOf(children.filter((child) => !named.has(child)));
      groups.push({ slice: sliceOf(top, valueOf(top) - unnamed), parts });
      other += unnamed;
    } else {
      // No named child is lost here: it would be smaller than this folder, which would then rank
      // before it and be named as well.
      other += valueOf(top);
    }
  }
  // Sorting must come before the outer ring is built, since that follows the order of the groups.
  groups.sort((a, b) => compareFolder(a.slice, b.slice));
  const outer = groups.flatMap(({ slice, parts }): FolderSlice[] => {
    const rest = slice.value - sumOf(parts);
    const gap: FolderSlice[] = rest > NOTHING ? [{ name: slice.name, value: rest, gap: true }] : [];
    return [...parts.map((part) => sliceOf(part, valueOf(part))), ...gap];
  });
  return { inner: [...groups.map(({ slice }) => slice), ...bucketOf(other)], outer: [...outer, ...bucketOf(other)] };
}

/** In lines of 12 characters at most, which end between words where they can. */
const broken = (name: string) =>
  name.replace(/(.{1,12})(?:\s+|$)|(.{12})/gu, (_, words?: string, piece = '') => `${words ?? piece}\n`).trimEnd();
const unlabelled = { label: { show: false }, labelLine: { show: false } };

/** Null when there is nothing to show. On the dashboard it is always one ring. */
export function buildTreeOption(
  nodes: readonly FolderNode[],
  { otherLabel = 'Other', dash = false }: { otherLabel?: string; dash?: boolean } = {},
) {
  const { total, mode, ring, inner, outer, center } = pickFolderSlices(nodes, { otherLabel });
  if (total === 0) return null;
  const share = (value: number) => formatShare(value, total);
  const tooltip = {
    confine: true,
    // The tooltip puts this text into the page as HTML, and folder names can contain markup.
    formatter: ({ name = '', value = 0 }) => escapeHtml(`${name}: ${value} (${share(value)})`),
  };
  // `bucket` and `gap` only steer the decoration and are not passed on to the chart.
  const plain = ({ bucket: _bucket, gap: _gap, ...slice }: FolderSlice) => slice;

  if (mode === 'nest' && !dash) {
    const decorateInner = (slice: FolderSlice) => {
      if (slice.bucket) return { ...plain(slice), ...unlabelled };
      // The inner ring is narrow: up to four characters fit inside, longer names go outside with a
      // line leading to them.
      const isLong = slice.name.length > 4;
      const label = isLong ? { position: 'outside', formatter: broken(slice.name) } : { position: 'inside' };
      return { ...plain(slice), label: { show: true, ...label }, labelLine: { show: isLong } };
    };
    const decorateOuter = (slice: FolderSlice) => {
      if (slice.gap) return { ...plain(slice), ...unlabelled };
      const text = slice.bucket ? `${otherLabel}  ${share(slice.value)}` : broken(slice.name);
      return { ...plain(slice), label: { show: true, formatter: text } };
    };
    return {
      tooltip,
      series: [
        { type: 'pie', radius: ['12%', '24%'], data: inner.map(decorateInner) },
        { type: 'pie', radius: ['28%', '40%'], data: outer.map(decorateOuter) },
      ],
    };
  }

  const pie = { type: 'pie', ...unlabelled, data: ring.map(plain) };
  if (!dash) {
    const legend = {
      type: 'scroll',
      orient: 'horizontal',
      bottom: 0,
      itemWidth: 10,
      itemHeight: 10,
      // The legend hands over only the name, so the share has to be looked up in the ring.
      formatter: (name: string) =>
        `${clipLabel(name)}  ${share(ring.find((slice) => slice.name === name)?.value ?? 0)}`,
    };
    return { tooltip, legend, series: [{ ...pie, radius: ['42%', '70%'], center: ['50%', '43%'] }] };
  }
  const text = { color: DASH_CHART_INK, textBorderWidth: 0 };
  // The middle names the largest folder. It stays empty when no folder reaches the smallest share,
  // as with 150 of equal size, where the bucket is all there is.
  const title = center && {
    text: clipLabel(center.name, 8),
    subtext: share(center.value),
    left: 'center',
    top: 'middle',
    itemGap: 2,
    textStyle: { ...text, fontSize: 12, fontWeight: 'normal' },
    subtextStyle: { ...text, fontSize: 11 },
  };
  return { tooltip, ...(title && { title }), series: [{ ...pie, radius: ['58%', '90%'], center: ['50%', '50%'] }] };
}
