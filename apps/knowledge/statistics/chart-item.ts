/** What a click on a chart hits. Texts that an item doesn't have are empty. */
export interface ChartItem {
  name: string;
  /** An entry. */
  id: string;
  /** A knowledge base. */
  path: string;
  /** The base of the entry, when it may be another. */
  kb: string;
}
