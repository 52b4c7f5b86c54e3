// The chart of the documents around an entry, as an option of the chart library.

import { escapeHtml } from '../../../src/common/escape-html.ts';
import type { GraphEdge, GraphNode, RelatedGraph } from '../../../src/common/knowledge/graph.ts';
import { splitKey } from '../../../src/common/knowledge/link-keys.ts';

/**
 * Colours the circles behind the rings when the theme names no accent. Nodes get no such fallback:
 * without an accent the centre's glow sets no colour.
 */
const DEFAULT_ACCENT = '#2ec8a2';
const CENTRE = 500;

export interface RelatedLabels {
  /** Hop 0, and the others with `{n}`. */
  hop0?: string;
  hop?: string;
  rel?: string;
  path?: string;
  tags?: string;
  missing?: string;
}

export interface RelatedChartOptions {
  layout?: 'rings' | 'force';
  labels?: RelatedLabels;
  theme?: { accent?: string };
  /** Keys of nodes, and of edges as `<from>><to>`. */
  highlightPath?: ReadonlySet<string> | null;
  /**
   * Works only together with `highlightPath`; either one alone leaves the edges in their usual
   * style.
   */
  dimOthers?: boolean;
}

/**
 * The ellipsis counts towards `max`: of 20 characters at the default of 16, the first 15 are kept.
 */
export function clipLabel(text: string, max = 16): string {
  return text.length > max ? `${text.slice(0, max - 1)}…` : text;
}

/**
 * Whole and never negative, because it numbers the categories and the rings: 2.7 becomes 2, while
 * 0.5 and -1 give 0.
 */
const hopOf = ({ dist }: Pick<GraphNode, 'dist'>) => (dist > 0 ? Math.trunc(dist) : 0);
const keyOf = ({ kb, id }: Pick<GraphNode, 'kb' | 'id'>) => `${kb}/${id}`;

/** The entry in the middle, and each hop on a ring of its own. */
export function hopRingPositions(
  nodes: readonly Pick<GraphNode, 'kb' | 'id' | 'dist'>[],
  centre: string,
): Map<string, { x: number; y: number }> {
  // Set before the loop, so that the centre has a place even when it isn't among the nodes.
  const positions = new Map([[centre, { x: CENTRE, y: CENTRE }]]);
  for (const [hop, ring] of Map.groupBy(nodes, hopOf)) {
    // Hop 1 lies at 140, hop 2 at 290, hop 3 at 440. Nodes of hop 0 all lie on the middle.
    const radius = hop === 0 ? 0 : 140 + 150 * (hop - 1);
    for (const [place, node] of ring.entries()) {
      // The quarter turn back starts a ring at the top, as y grows downwards. Each hop adds 0.35
      // radians, so that the first nodes of neighbouring rings don't line up. Four nodes of hop 1
      // start at about -1.22 and stand 1.57 apart.
      const angle = 0.35 * hop + (2 * Math.PI * place) / ring.length - Math.PI / 2;
      positions.set(keyOf(node), { x: CENTRE + radius * Math.cos(angle), y: CENTRE + radius * Math.sin(angle) });
    }
  }
  return positions;
}

/**
 * Width follows the relation first, dashes follow the origin first. An inferred `parent` is 2
 * wide, dashed, at 0.45; a manual one is 2 wide, solid, at 0.85.
 */
export function edgeLineStyle(rel = 'related', origin = 'manual') {
  const isInferred = origin === 'inferred' || origin === 'pending';
  const isPlain = rel === 'related' || rel === 'parent';
  const opacity = { pending: 0.35, inferred: 0.45, declared: 0.7 }[origin] ?? 0.85;
  return {
    width: rel === 'parent' ? 2 : isInferred ? 1 : 1.4,
    type: isInferred ? 'dashed' : origin === 'declared' ? 'dotted' : isPlain ? 'solid' : 'dashed',
    opacity,
    curveness: rel === 'parent' ? 0.12 : rel === 'related' ? 0.16 : 0.2,
  };
}

/** Circles behind the rings. They stay where they are while the chart is moved. */
export function hopRingGraphics(maxDist: number, { accent = DEFAULT_ACCENT } = {}): object[] {
  const circle = (r: number, z: number, style: object) => {
    return { type: 'circle', left: 'center', top: 'center', z, silent: true, shape: { cx: 0, cy: 0, r }, style };
  };
  // Radii of 72, 136, 200 and so on. With a `maxDist` of 0 there is no ring, just the disc.
  const rings = Array.from({ length: maxDist }, (_, hop) =>
    circle(72 + 64 * hop, -1, { fill: 'none', stroke: accent, lineWidth: 1, opacity: hop === 0 ? 0.22 : 0.12 }),
  );
  return [circle(42, -2, { fill: accent, opacity: 0.08 }), ...rings];
}

export function buildRelatedOption(
  graph: Pick<RelatedGraph, 'nodes' | 'edges'>,
  centre: string,
  { layout = 'rings', labels = {}, theme = {}, highlightPath = null, dimOthers = false }: RelatedChartOptions = {},
) {
  const { nodes } = graph;
  // Its keys tell which nodes exist, and its values name the ends of an edge in the tooltip.
  const titles = new Map(nodes.map((node) => [keyOf(node), node.title || node.id]));
  const edges = graph.edges.filter(({ from, to }) => titles.has(from) && titles.has(to));
  // The leading 0 keeps an empty graph from giving -Infinity, which is no length for the arrays
  // built from it.
  const maxDist = Math.max(0, ...nodes.map(hopOf));
  // Null leaves the placing to the library's force layout, and also takes away the circles.
  const positions = layout === 'rings' ? hopRingPositions(nodes, centre) : null;
  const hopLabel = (hop: number) => (hop === 0 ? (labels.hop0 ?? '0') : hopText(labels, hop));

  function line({ from, to, rel, origin }: GraphEdge) {
    const style = edgeLineStyle(rel, origin);
    if (!highlightPath || !dimOthers) return style;
    // Touching is enough: an edge counts when its own key or either of its ends is in the set.
    const isOnPath = [`${from}>${to}`, from, to].some((key) => highlightPath.has(key));
    // A `parent` edge, 2 wide, becomes 2.2 on the path and 1.4 off it.
    return isOnPath
      ? { ...style, opacity: Math.max(0.95, style.opacity), width: Math.max(2.2, style.width) }
      : { ...style, opacity: 0.12, width: style.width * 0.7 };
  }

  return {
    animationDuration: 500,
    legend: { show: false },
    tooltip: { confine: true, formatter: (hovered: Hovered) => tooltip(hovered, labels, titles) },
    graphic: positions ? hopRingGraphics(maxDist, theme) : [],
    series: [
      {
        type: 'graph',
        layout: positions ? 'none' : 'force',
        force: { repulsion: 280, edgeLength: [80, 180], gravity: 0.08, friction: 0.62 },
        roam: true,
        draggable: true,
        scaleLimit: { min: 0.4, max: 3 },
        categories: Array.from({ length: maxDist + 1 }, (_, hop) => ({ name: hopLabel(hop) })),
        emphasis: { focus: 'adjacency', lineStyle: { width: 2 } },
        lineStyle: { curveness: 0.15, opacity: 0.75 },
        edgeSymbol: ['none', 'arrow'],
        edgeSymbolSize: 8,
        labelLayout: { hideOverlap: true },
        data: nodes.map((node) => nodeItem(node, centre, positions?.get(keyOf(node)), theme.accent)),
        links: edges.map((edge) => ({
          source: edge.from,
          target: edge.to,
          rel: edge.rel || 'related',
          origin: edge.origin || 'manual',
          lineStyle: line(edge),
        })),
      },
    ],
  };
}

const hopText = ({ hop = '{n}' }: RelatedLabels, n: number) => hop.replaceAll('{n}', String(n));

/**
 * Symbols shrink with distance: 18 for hop 1, 14 for hop 2, and 12 from hop 3 on.
 */
function nodeItem(node: GraphNode, centre: string, position?: { x: number; y: number }, accent?: string) {
  const { kb, id, title, path, tags, missing } = node;
  const hop = hopOf(node);
  const isCentre = hop === 0;
  const isForeign = kb !== '' && kb !== splitKey(centre).kb;
  // The base's name takes up room, so a foreign title is cut at 12 instead of 16. The full title
  // stays in `name`, which the tooltip shows.
  const label = isForeign ? `${kb}:${clipLabel(title || id, 12)}` : clipLabel(title || id);
  // Spread before the style of a missing entry, whose border width of 1 wins over the 2 here.
  const glow = { shadowBlur: 28, borderWidth: 2, ...(accent && { shadowColor: accent, borderColor: accent }) };
  return {
    id: keyOf(node),
    name: title || id,
    value: hop,
    category: hop,
    dist: hop,
    eid: id,
    kb,
    path,
    tags,
    missing,
    symbolSize: isCentre ? 36 : Math.max(12, 22 - 4 * hop),
    label: { show: true, position: 'bottom', fontSize: 11, formatter: () => label },
    fixed: isCentre,
    ...position,
    itemStyle: {
      ...(isCentre && glow),
      ...(missing && { opacity: 0.4, borderType: 'dashed', borderWidth: 1 }),
    },
  };
}

interface Hovered {
  dataType?: 'node' | 'edge';
  data: Partial<ReturnType<typeof nodeItem>> & { source?: string; target?: string; rel?: string };
}

/** The library takes HTML, and titles are anybody's words. */
function tooltip({ dataType, data }: Hovered, labels: RelatedLabels, titles: ReadonlyMap<string, string>): string {
  // Escapes the label too, so callers must pass both as plain text; escaping beforehand would show
  // the entities.
  const line = (label: string, value: string) => `${escapeHtml(label)}: ${escapeHtml(value)}`;
  if (dataType === 'edge') {
    const nameOf = (key = '') => escapeHtml(titles.get(key) ?? splitKey(key).id);
    return `${nameOf(data.source)} → ${nameOf(data.target)}<br>${line(labels.rel ?? 'rel', data.rel ?? 'related')}`;
  }
  const { name = '', path, tags = [], dist = 0, missing } = data;
  // Empty parts are filtered out before joining, so an entry without path or tags leaves no blank
  // line.
  return [
    `<b>${escapeHtml(name)}</b>`,
    path && line(labels.path ?? 'path', path),
    escapeHtml(dist > 0 ? hopText(labels, dist) : (labels.hop0 ?? '')),
    tags.length > 0 && line(labels.tags ?? 'tags', tags.join(', ')),
    missing && escapeHtml(labels.missing ?? ''),
  ]
    .filter(Boolean)
    .join('<br>');
}
