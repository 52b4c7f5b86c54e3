import type { Fill, Line, RunProps, TextBody } from '../drawing/model.ts';

/** A chart as plain data: what it shows, and how, as far as the painter and the dialog know it. */

export type GroupType = 'bar' | 'line' | 'area' | 'pie' | 'doughnut' | 'radar' | 'bubble' | 'scatter';
export type Grouping = 'standard' | 'clustered' | 'stacked' | 'percentStacked';

/** Series that are drawn in one way. */
export interface ChartGroup {
  /** Their places in the chart's list. */
  si: number[];
  type: GroupType;
  dir?: 'col' | 'bar';
  grouping?: Grouping;
  /** Percent of a bar's width. */
  gap?: number;
  overlap?: number;
  marker?: boolean;
  vary?: boolean;
  /** Where the first slice begins, in degrees from the top. */
  firstAng?: number;
  /** Percent. */
  hole?: number;
  radarStyle?: string;
  bubbleScale?: number;
  scatterStyle?: string;
  /** Its values count on the axes at the other side. */
  second?: boolean;
  /** Of prices: a line from the lowest to the highest, and bars from the first to the last series. */
  hiLow?: boolean;
  upDown?: { up?: Fill; down?: Fill; gap?: number };
}

export interface DataLabels {
  showVal?: boolean;
  showPercent?: boolean;
  showCat?: boolean;
  showSer?: boolean;
  /** As files name it: "ctr", "inEnd", "outEnd", "t", "r" and so on. */
  pos?: string;
  format?: string;
  separator?: string;
  font?: RunProps;
  layout?: Layout;
  /** Words of its own, in which "[VALUE]" and the like stand for what the point shows. */
  text?: string;
}

export interface Marker {
  sym?: string;
  /** Points. */
  size?: number;
  fill?: Fill;
  line?: Line;
}

/** A line that shows where a series tends to. */
export interface Trend {
  type: 'linear' | 'exp' | 'log' | 'poly' | 'power' | 'movingAvg';
  name?: string;
  /** Of a polynomial. */
  order?: number;
  /** Of how many points a moving average is the mean. */
  period?: number;
  /** How far it goes on beyond the points, counted on the axis of the categories. */
  forward?: number;
  backward?: number;
  /** Where it meets the value axis. */
  intercept?: number;
  line?: Line;
  /** What stands beside it. */
  lbl?: { equation: boolean; rSquared: boolean; format?: string; font?: RunProps; layout?: Layout };
}

export interface ChartSeries {
  name: string;
  /** Null where there is no value. */
  vals: (number | null)[];
  color?: string;
  /** Its group's place in the list. */
  g?: number;
  idx?: number;
  overlay?: string;
  marker?: Marker;
  xs?: (number | null)[];
  sizes?: (number | null)[];
  lbl?: DataLabels;
  fill?: Fill;
  line?: Line;
  smooth?: boolean;
  /** How single points differ, by their places. */
  points?: Record<number, { fill?: Fill; line?: Line; out?: number; lbl?: DataLabels }>;
  /** How far its slices lie from the middle, in percent of their length. */
  out?: number;
  /** Places without a label of their own. */
  unlabelled?: number[];
  trends?: Trend[];
  format?: string;
  /** Its place among the series of the file. */
  was?: number;
  /** Where the workbook behind the chart has its name, values and categories. */
  refs?: { name?: string; vals?: string; cats?: string; sizes?: string };
}

export interface ChartAxis {
  /** Major gridlines; none when absent. */
  grid?: { line?: Line };
  minorGrid?: { line?: Line };
  title?: string;
  titleFont?: RunProps;
  titleLayout?: Layout;
  /** The title lies along the text rather than the axis. */
  titleHoriz?: boolean;
  hidden?: boolean;
  min?: number;
  max?: number;
  major?: number;
  /** The way between minor marks. */
  minor?: number;
  log?: number;
  reverse?: boolean;
  /** Where it lies on the other axis: at this value of that, or at one of its ends. */
  crosses?: number | 'min' | 'max';
  /** Bars stand between the marks of their axis, lines may begin on the first. */
  between?: boolean;
  format?: string;
  labels?: 'nextTo' | 'low' | 'high' | 'none';
  tick?: string;
  line?: Line;
  font?: RunProps;
  /** Degrees. */
  turned?: number;
  /** Categories are days. */
  date?: boolean;
}

export interface ChartAxes {
  /** Categories, or the x values of points. */
  c?: ChartAxis;
  v?: ChartAxis;
  c2?: ChartAxis;
  v2?: ChartAxis;
}

/** A place as shares of the chart's width and height. */
export interface Layout {
  /** `x` and `y` count from where it would lie by itself. */
  moved?: boolean;
  x?: number;
  y?: number;
  w?: number;
  h?: number;
  /** The axes' labels lie around it rather than in it. */
  inner?: boolean;
}

/** The values as a table below the plot. */
export interface DataTable {
  /** Lines between its rows, between its columns and around it. */
  rows: boolean;
  columns: boolean;
  outline: boolean;
  /** The signs of the legend stand before the names. */
  keys: boolean;
  line?: Line;
  font?: RunProps;
}

export interface ChartRecord {
  v?: 2;
  kind: string;
  title?: string;
  titleTx?: TextBody;
  titleFont?: RunProps;
  titleLayout?: Layout;
  /** The title lies over the plot. */
  titleOver?: boolean;
  legend?: 'r' | 'b' | 't' | 'l' | 'tr' | 'none';
  legendFont?: RunProps;
  legendLayout?: Layout;
  /** Places of entries that the legend leaves out. */
  unlisted?: number[];
  gridY?: boolean;
  labels?: boolean;
  cats: string[];
  /** The number format of categories that are numbers. */
  catFormat?: string;
  series: ChartSeries[];
  pieColors?: string[];
  edited?: boolean;
  /** Points. */
  fsz?: number;
  font?: RunProps;
  groups?: ChartGroup[];
  ax?: ChartAxes;
  style?: number;
  fill?: Fill;
  line?: Line;
  plotFill?: Fill;
  plotLine?: Line;
  plotLayout?: Layout;
  dataTable?: DataTable;
  /** What stands for values that are missing. */
  blanks?: 'gap' | 'zero' | 'span';
  date1904?: boolean;
}

/** What gridlines are where the file says nothing: the text's colour, half seen. */
export const FAINT: Line = { c: '#000000', a: 0.47, ref: { scheme: 'tx1' }, w: 0.75, dash: 'solid' };

/** The colours of series where neither the file nor a theme says one. */
export const PALETTE: readonly string[] = [
  '#4472C4',
  '#ED7D31',
  '#A5A5A5',
  '#FFC000',
  '#5B9BD5',
  '#70AD47',
  '#264478',
  '#9E480E',
  '#636363',
  '#997300',
  '#255E91',
  '#43682B',
];

/** The kinds that the dialog offers. */
export const KINDS: readonly (readonly [id: string, label: string])[] = [
  ['col', 'Column'],
  ['colStacked', 'Stacked column'],
  ['colPct', '100% stacked column'],
  ['bar', 'Bar'],
  ['barStacked', 'Stacked bar'],
  ['barPct', '100% stacked bar'],
  ['line', 'Line'],
  ['lineMarkers', 'Line with markers'],
  ['area', 'Area'],
  ['areaStacked', 'Stacked area'],
  ['areaPct', '100% stacked area'],
  ['pie', 'Pie'],
  ['doughnut', 'Doughnut'],
  ['scatter', 'Scatter'],
  ['bubble', 'Bubble'],
  ['radar', 'Radar'],
  ['radarFilled', 'Filled radar'],
];
