import type { ChartObject, Link } from '../model.ts';
import type { Origin, PartPlace } from '../../source/origins.ts';

/** What writing objects needs of the part that they go into. */
export interface WriteContext {
  /** In which vocabulary new objects are written: a presentation's, a spreadsheet's or a word processor's. */
  vocabulary: 'p' | 'xdr' | 'wps';
  /** Where the part was read from, if it was. */
  from?: PartPlace;
  /** The id of the relationship to an entry of the media registry, which is made when there is none. */
  media: (media: string, kind?: 'image' | 'audio') => string;
  /** The same for a chart's part. An edited chart gets a new one. */
  chart: (chart: ChartObject) => string;
  /** The same for what a link leads to; null for an action that needs none. */
  link: (link: Link) => string | null;
  /**
   * Text that was read from another part, with the relationships and the parts that it needs here. A copied object gets parts
   * of its own for those that belong to the first. What is written anew is taken out by `cut`, so that nothing comes along
   * for it.
   */
  carry: (place: Origin, needsParts?: boolean, cut?: (xml: string) => string) => string;
  /** The word processor's own content of a text box, from its old text if it had any. */
  content?: (content: unknown, old: string | null) => string;
}
