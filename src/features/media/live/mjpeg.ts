const START_OF_IMAGE = Buffer.from([0xff, 0xd8]);
const END_OF_IMAGE = Buffer.from([0xff, 0xd9]);

/**
 * Cuts JPEG images out of a stream in which they follow one another. It goes by their markers alone, which encoders
 * keep out of the image data. An image that grows past `maxBuffer` is dropped.
 */
export function createMjpegSplitter(maxBuffer: number): (chunk: Buffer) => Buffer[] {
  /** The image so far; null between images. */
  let parts: Buffer[] | null = null;
  let size = 0;
  /** A last byte that may be the first half of a marker. */
  let carry: Buffer = Buffer.alloc(0);

  return (chunk) => {
    const frames: Buffer[] = [];
    let bytes = carry.length > 0 ? Buffer.concat([carry, chunk]) : chunk;
    for (
      let at: number;
      (at = bytes.indexOf(parts ? END_OF_IMAGE : START_OF_IMAGE)) >= 0;
      bytes = bytes.subarray(at + 2)
    ) {
      if (parts) frames.push(Buffer.concat([...parts, bytes.subarray(0, at + 2)]));
      parts = parts ? null : [START_OF_IMAGE];
      size = 0;
    }

    const settled = bytes.at(-1) === 0xff ? bytes.length - 1 : bytes.length;
    carry = bytes.subarray(settled);
    parts?.push(bytes.subarray(0, settled));
    size += settled;
    if (size > maxBuffer) parts = null;
    return frames;
  };
}
