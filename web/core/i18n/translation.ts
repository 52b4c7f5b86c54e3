/** One area of the dictionary in another language: the same keys as the English area, no more and no fewer. */
export type Translation<Area> = Record<keyof Area, string>;
