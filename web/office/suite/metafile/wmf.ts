/*
 * Draws the 16-bit records of a Windows Metafile onto a canvas. playWmf reads the headers, settles
 * the picture's box and the canvas size, and walks the records in file order, giving each to
 * playRecord. Records act on one another through shared state: the player's drawing state holds
 * the window, position and selected objects, and a table of slots holds the created ones, which
 * later records address by index. Order therefore matters, and a create record has to take a slot
 * even where its object draws nothing.
 */
import { canvasFor } from './canvas.ts';
import { decodeDib, type DibPlace } from './dib.ts';
import { type Box, brush, type GdiObject, pen, type Rgb } from './objects.ts';
import { MetafilePlayer, type Point } from './player.ts';
import { eachGuarded } from './records.ts';
import { decodeAnsiText, upToZero } from './text-encoding.ts';

const PLACEABLE = 0x9ac6cdd7;
/**
 * Bounds the walk, however long the input is.
 */
const MOST_RECORDS = 200_000;

interface Record_ {
  type: number;
  /** Where its parameters begin, and where it ends. */
  at: number;
  /**
   * Computed from the record's own length, so it may lie past the end of the bytes; a DataView
   * read there throws, and only that record is lost.
   */
  end: number;
}

/**
 * A length counts 16-bit words and includes its own six bytes of length and type: 5 words are 10
 * bytes, of which 4 are parameters.
 */
function* recordsFrom(view: DataView, start: number): Generator<Record_> {
  let at = start;
  for (let count = 0; count < MOST_RECORDS && at + 6 <= view.byteLength; count++) {
    const length = view.getUint32(at, true) * 2;
    const type = view.getUint16(at + 4, true);
    // A length below six bytes would not get past its own header, and zero would yield the same
    // record again and again. Type 0 marks the end.
    if (length < 6 || type === 0) return;
    yield { type, at: at + 6, end: at + length };
    at += length;
  }
}

/**
 * The vertical value is stored first, so x or width comes from the second word.
 */
const pairOf = (view: DataView, at: number): Point => [view.getInt16(at + 2, true), view.getInt16(at, true)];

/** Without a header that says so, the picture's box is that of the first window. */
function firstWindow(view: DataView, start: number): Box {
  let origin: Point = [0, 0];
  for (const { type, at } of recordsFrom(view, start)) {
    // Only an origin that precedes the first extent counts, because the walk returns at that
    // extent.
    if (type === 0x020b) origin = pairOf(view, at);
    if (type !== 0x020c) continue;
    const [width, height] = pairOf(view, at);
    return [origin[0], origin[1], origin[0] + width, origin[1] + height];
  }
  return [0, 0, 1000, 1000];
}

/** Plays a Windows Metafile onto a canvas whose longer side is `maxSize` pixels. */
export function playWmf(bytes: Uint8Array, maxSize: number, debug = false): HTMLCanvasElement {
  // The offset matters because the bytes may be a part of a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const placeable = view.getUint32(0, true) === PLACEABLE;
  const header = placeable ? 22 : 0;
  // The header gives its own size in words: 9 words after a placeable header put the first record
  // at 22 + 18 = byte 40.
  const start = header + view.getUint16(header + 2, true) * 2;
  const slots: (GdiObject | null)[] = Array.from(
    { length: Math.max(1, view.getUint16(header + 10, true)) },
    () => null,
  );

  const [left, top, right, bottom]: Box = placeable
    ? [view.getInt16(6, true), view.getInt16(8, true), view.getInt16(10, true), view.getInt16(12, true)]
    : firstWindow(view, start);
  // Units per inch. Without a placeable header one unit counts as one pixel at 96 per inch.
  const inch = placeable ? view.getUint16(14, true) || 1440 : 96;
  // 2880 units at 1440 per inch become 192 pixels. A length of zero counts as one unit, so that no
  // side is empty.
  const natural = (length: number) => ((Math.abs(length) || 1) / inch) * 96;
  const { canvas, context } = canvasFor(
    natural(right - left),
    natural(bottom - top),
    maxSize,
    placeable ? 4 : Infinity,
  );

  // Maps the box onto the canvas. The differences keep their signs, so a box whose right is less
  // than its left still lands between 0 and the canvas width.
  const player = new MetafilePlayer(context, (x, y) => [
    ((x - left) * canvas.width) / (right - left || 1),
    ((y - top) * canvas.height) / (bottom - top || 1),
  ]);
  // The window is stretched onto the picture's box, whatever the mapping mode.
  player.pt = (x, y) => {
    // Read at each call, since records move and scale the window while the picture plays.
    const { windowOrigin: origin, windowExtent: extent } = player.state;
    if (!extent) return player.map(x, y);
    // With origin 0, extent 2000 and a box from 0 to 1000, x = 500 becomes 250 in the box.
    return player.map(
      left + ((x - origin[0]) * (right - left)) / (extent[0] || 1),
      top + ((y - origin[1]) * (bottom - top)) / (extent[1] || 1),
    );
  };

  // The file never states an index; it counts on the lowest free slot being taken. If slot 1 of
  // three was deleted, the next object becomes 1. A full table grows by one.
  const create = (object: GdiObject) => {
    const free = slots.indexOf(null);
    slots[free < 0 ? slots.length : free] = object;
  };
  eachGuarded(recordsFrom(view, start), debug, (record) => playRecord(record, { bytes, view, player, slots, create }));
  player.finish();
  return canvas;
}

interface Playing {
  bytes: Uint8Array;
  view: DataView;
  player: MetafilePlayer;
  /**
   * The index is the number by which records name an object; null marks a free slot.
   */
  slots: (GdiObject | null)[];
  create: (object: GdiObject) => void;
}

/**
 * Parameters are numbered as 16-bit words from `at`. Most records store them in reverse order of
 * the drawing call's arguments, so a box is read as words 3, 2, 1, 0 for left, top, right, bottom.
 * Types without a case are passed over.
 */
function playRecord({ type, at, end }: Record_, { bytes, view, player, slots, create }: Playing): void {
  const { state } = player;
  const word = (k: number) => view.getInt16(at + 2 * k, true);
  const unsigned = (k: number) => view.getUint16(at + 2 * k, true);
  // `k` still counts words here, so a value at 0 takes up words 0 and 1.
  const long = (k: number) => view.getUint32(at + 2 * k, true);
  // Unlike single positions, points in lists have x before y.
  const points = (from: number, count: number): Point[] =>
    Array.from({ length: count }, (_, i) => [word(from + 2 * i), word(from + 2 * i + 1)]);
  const dib = (place: Omit<DibPlace, 'recordEnd'>) => decodeDib(bytes, view, { ...place, recordEnd: end });
  // `from` counts bytes, not words. The selected font decides the encoding, so it must have been
  // selected before the text is played.
  const textAt = (from: number, count: number) =>
    decodeAnsiText(bytes.subarray(at + from, at + from + count), state.font.charset, state.font.face);

  switch (type) {
    case 0x0102:
      state.bkMode = unsigned(0);
      break;
    case 0x0103:
      state.mapMode = unsigned(0);
      break;
    case 0x0106:
      state.fill = unsigned(0);
      break;
    case 0x012e:
      state.align = unsigned(0);
      break;
    case 0x0201:
      state.bk = long(0);
      break;
    case 0x0209:
      state.text = long(0);
      break;
    case 0x020b:
      state.windowOrigin = [word(1), word(0)];
      break;
    case 0x020c:
      state.windowExtent = [word(1), word(0)];
      break;
    case 0x020f:
      state.windowOrigin = [state.windowOrigin[0] + word(1), state.windowOrigin[1] + word(0)];
      break;
    case 0x0410:
      if (state.windowExtent) {
        const [x, y] = state.windowExtent;
        // The words are the divisor and factor for y, then those for x. A width of 1000 with
        // factor 1 and divisor 2 becomes 500.
        state.windowExtent = [(x * word(3)) / (word(2) || 1), (y * word(1)) / (word(0) || 1)];
      }
      break;
    case 0x001e:
      player.save();
      break;
    case 0x0127:
      player.restore(word(0));
      break;
    case 0x0214:
      [state.x, state.y] = [word(1), word(0)];
      break;
    case 0x0213:
      player.poly(
        [
          [state.x, state.y],
          [word(1), word(0)],
        ],
        false,
      );
      // The line's end is where the next line starts.
      [state.x, state.y] = [word(1), word(0)];
      break;
    case 0x0416:
      player.intersectClip(word(3), word(2), word(1), word(0));
      break;
    case 0x012c:
      state.clip = null;
      break;
    case 0x041b:
      player.rect(word(3), word(2), word(1), word(0));
      break;
    case 0x061c:
      player.rect(word(5), word(4), word(3), word(2), word(1), word(0));
      break;
    case 0x0418:
      player.ellipse(word(3), word(2), word(1), word(0));
      break;
    case 0x0817:
    case 0x081a:
    case 0x0830: {
      const kind = type === 0x0817 ? 'arc' : type === 0x081a ? 'pie' : 'chord';
      // The three kinds share one layout: the box in words 7 to 4, then the point that gives the
      // start and the one that gives the end.
      player.arc([word(7), word(6), word(5), word(4)], [word(3), word(2)], [word(1), word(0)], kind);
      break;
    }
    case 0x0324:
    case 0x0325:
      player.poly(points(1, word(0)), type === 0x0324);
      break;
    case 0x0538: {
      const counts = Array.from({ length: unsigned(0) }, (_, i) => unsigned(1 + i));
      // The points of all polygons follow the table of counts. For counts 3 and 4 the lists start
      // at words 3 and 9, so they must be read in order.
      let from = 1 + counts.length;
      const lists = counts.map((count) => {
        const list = points(from, count);
        from += 2 * count;
        return list;
      });
      player.polyPoly(lists, true);
      break;
    }
    case 0x061d:
      player.patBlt(long(0), word(5), word(4), word(3), word(2));
      break;

    case 0x02fa:
      // Word 2 is the unused second half of the width, which is stored as a point.
      create(pen(unsigned(0), word(1), long(3)));
      break;
    case 0x02fc:
      create(brush(unsigned(0), long(1), unsigned(3)));
      break;
    case 0x02fb: {
      // The name has at most 32 bytes and ends at a zero or with the record, whichever comes
      // first.
      const face = upToZero(bytes.subarray(at + 18, Math.min(at + 50, end)));
      create({
        kind: 'font',
        h: word(0),
        esc: word(2),
        w: word(4),
        i: bytes[at + 10] !== 0,
        charset: bytes[at + 13] ?? 0,
        face: decodeAnsiText(face),
      });
      break;
    }
    case 0x0142: {
      const image = dib({ headerOffset: at + 4, usage: unsigned(1), ...(state.palette && { palette: state.palette }) });
      create(brush(5, 0x808080, 0, image && player.context.createPattern(image, 'repeat')));
      break;
    }
    case 0x01f9:
      // The pattern is not read; a grey brush takes the slot, so that the indexes of later objects
      // stay right.
      create(brush(0, 0x808080));
      break;
    case 0x00f7: {
      // Entries are four bytes long, of which the first three are the colour; entry 2 starts 12
      // bytes after `at`.
      const entry = (i: number): Rgb => [
        bytes[at + 4 + 4 * i] ?? 0,
        bytes[at + 5 + 4 * i] ?? 0,
        bytes[at + 6 + 4 * i] ?? 0,
      ];
      create({ kind: 'palette', pal: Array.from({ length: unsigned(1) }, (_, i) => entry(i)) });
      break;
    }
    case 0x06ff:
      // Nothing draws with it, but it occupies its index.
      create({ kind: 'region' });
      break;
    case 0x0234: {
      const chosen = slots[unsigned(0)];
      if (chosen?.kind === 'palette') state.palette = chosen.pal;
      break;
    }
    case 0x012d: {
      const chosen = slots[unsigned(0)];
      if (chosen?.kind === 'pen') state.pen = chosen;
      else if (chosen?.kind === 'brush') state.brush = chosen;
      else if (chosen?.kind === 'font') state.font = chosen;
      break;
    }
    case 0x01f0:
      // An object that is still selected stays in use, because the state refers to the object and
      // not to its slot.
      slots[unsigned(0)] = null;
      break;

    case 0x0521: {
      const count = word(0);
      // Text is padded to whole words: 5 bytes take words 1 to 3, so y is word 4 and x is word 5.
      const after = 1 + Math.ceil(count / 2);
      player.text(word(after + 1), word(after), textAt(2, count));
      break;
    }
    case 0x0a32: {
      const count = word(2);
      // Either of these two options brings a rectangle of 8 bytes ahead of the text.
      const from = unsigned(3) & 6 ? 16 : 8;
      const after = from + count + (count & 1);
      // The widths are optional, and used only if one for each byte fits in the record. For 5
      // bytes without a rectangle they would start at byte 8 + 5 + 1 = 14.
      const fits = at + after + 2 * count <= end;
      const advances = fits ? Array.from({ length: count }, (_, i) => view.getInt16(at + after + 2 * i, true)) : null;
      player.text(word(1), word(0), textAt(from, count), advances);
      break;
    }

    case 0x0f43: {
      const image = dib({
        headerOffset: at + 22,
        usage: unsigned(2),
        ...(state.palette && { palette: state.palette }),
      });
      const target = { dx: word(10), dy: word(9), dw: word(8), dh: word(7) };
      player.blit(image && { image, sx: word(6), sy: word(5), sw: word(4), sh: word(3) }, target, long(0));
      break;
    }
    case 0x0b41: {
      const target = { dx: word(9), dy: word(8), dw: word(7), dh: word(6) };
      // Adding 6 gives the whole record's length; one this short carries no bitmap, and nothing is
      // drawn.
      if (end - at + 6 <= 28) break;
      const image = dib({ headerOffset: at + 20 });
      player.blit(image && { image, sx: word(5), sy: word(4), sw: word(3), sh: word(2) }, target, long(0));
      break;
    }
    case 0x0940: {
      // Without a bitmap it fills, and has one more word before the size.
      if (end - at + 6 <= 24) {
        player.patBlt(long(0), word(8), word(7), word(6), word(5));
        break;
      }
      // One size serves both source and target, as this record doesn't stretch.
      const [sw, sh] = [word(5), word(4)];
      const image = dib({ headerOffset: at + 16 });
      player.blit(
        image && { image, sx: word(3), sy: word(2), sw, sh },
        { dx: word(7), dy: word(6), dw: sw, dh: sh },
        long(0),
      );
      break;
    }
    default:
  }
}
