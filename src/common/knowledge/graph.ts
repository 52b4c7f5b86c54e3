// The graph of related documents. A node's key is `<kb>/<id>`.

export const RELS = ['related', 'parent', 'amends', 'repeals'] as const;

export interface GraphEdge {
  from: string;
  to: string;
  rel: string;
  /** "manual", "declared" or "inferred". */
  origin: string;
  via: string;
  note: string;
  /** A manual link has none. */
  score?: number;
}

export interface GraphNode {
  kb: string;
  id: string;
  /** Hops from the start. In the graph of a base, 1 for its own nodes and 2 for those of other bases. */
  dist: number;
  title: string;
  path: string;
  tags: string[];
  missing: boolean;
}

export interface GraphPath {
  rel: string;
  /** Each but the first with the origin and signal of the edge that led to it. */
  nodes: { kb: string; id: string; title: string; origin?: string; via?: string }[];
  edges: GraphEdge[];
  /** The titles along the path. */
  note: string;
}

export interface RelatedGraph {
  nodes: GraphNode[];
  edges: GraphEdge[];
  paths?: GraphPath[];
  /** In the graph of a base: its entries that no edge touches. */
  isolated?: number;
  /** The size of the whole, when only its heaviest nodes are given. */
  truncated?: { nodes: number; edges: number };
}
