export type PictureType = 'png' | 'jpg' | 'gif' | 'bmp';

/** A picture in a size of its own, in pixels. */
export interface Picture {
  bytes: Uint8Array;
  type: PictureType;
  width: number;
  height: number;
  /** How far it reaches below the line of text that it stands in. */
  depth?: number;
}

/** What stands in place of a picture that could not be had. */
export interface PictureText {
  text: string;
  /** A diagram's source, to be set as code. */
  code: boolean;
}

/** By the ids of the media items. */
export type ExportedMedia = ReadonlyMap<string, Picture | PictureText>;
