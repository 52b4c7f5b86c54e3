import type { ChartObject, DrawingObject, ListStyle, Picture, Shape, TableStyle, Theme } from '../model.ts';

/** What the page around a drawing adds to its objects when they are painted. */
export interface Surroundings {
  theme?: Theme;
  /** The shapes of the layout and the master that a placeholder takes after, the nearest first. */
  models?: (object: DrawingObject) => readonly (Shape | Picture)[];
  /** Styles for a shape's text beside its own and those of its models, the most general first. */
  textStyles?: (object: DrawingObject) => readonly ListStyle[];
  /** The text of a field, as a slide's number. */
  field?: (type: string, text: string) => string;
  tableStyle?: (id: string | undefined) => TableStyle | undefined;
  /** A chart, drawn for its size in points. */
  chart?: (chart: ChartObject) => Element | null;
  /** What the word processor shows in a text box, or in another shape. */
  content?: (content: unknown, shape: Shape) => Element | null;
  /** The drawing is there to be looked at: nothing helps to catch a thin line. */
  still?: boolean;
}
