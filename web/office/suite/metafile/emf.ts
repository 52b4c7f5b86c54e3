/*
 * Reads the records of an Enhanced Metafile in order and turns each one that it knows into calls
 * on a `MetafilePlayer`, which draws on a canvas sized from the header. `playEmf` sets up the
 * canvas, the mapping to it and the table of objects; `recordsFrom` yields the bounds of each
 * record and `playRecord` acts on them. Order matters, because records change the player's state,
 * its open path and the object table, and later records draw with what they find there. Numbers
 * are little-endian, and field offsets count from the start of a record.
 */
import { canvasFor } from './canvas.ts';
import { decodeDib } from './dib.ts';
import { type Box, brush, type GdiObject, type Matrix, pen } from './objects.ts';
import { MetafilePlayer, type Point } from './player.ts';
import { eachGuarded } from './records.ts';
import { decodeAnsiText } from './text-encoding.ts';

/**
 * Bounds the work for one file, as records can be as short as 8 bytes.
 */
const MOST_RECORDS = 400_000;

/**
 * Fills in what the stock fonts have in common: upright, unturned, character set 0.
 */
const font = (h: number, w: number, face: string): GdiObject => ({
  kind: 'font',
  h,
  w,
  i: false,
  charset: 0,
  face,
  esc: 0,
});

/** Objects that every device has. */
const STOCK_OBJECTS: Record<number, GdiObject> = {
  0: brush(0, 0xffffff),
  1: brush(0, 0xc0c0c0),
  2: brush(0, 0x808080),
  3: brush(0, 0x404040),
  4: brush(0, 0),
  5: brush(1, 0),
  6: pen(0, 1, 0xffffff),
  7: pen(0, 1, 0),
  8: pen(5, 1, 0),
  13: font(-16, 700, 'Arial'),
  17: font(-11, 400, 'Tahoma'),
  18: brush(0, 0xffffff),
  19: pen(0, 1, 0),
};

/**
 * `at` is the record's first byte, which holds its type, and `end` the first byte after it.
 */
interface Record_ {
  type: number;
  at: number;
  end: number;
}

function* recordsFrom(view: DataView, start: number): Generator<Record_> {
  let at = start;
  for (let count = 0; count < MOST_RECORDS && at + 8 <= view.byteLength; count++) {
    const [type, size] = [view.getUint32(at, true), view.getUint32(at + 4, true)];
    // A size below 8 can't even hold the record's own type and size, and 0 would keep the loop on
    // the same spot. The last record may claim up to 4 bytes more than there are. Type 14 marks
    // the end of the file.
    if (size < 8 || at + size > view.byteLength + 4 || type === 14) return;
    yield { type, at, end: at + size };
    at += size;
  }
}

/** Applies `a` first. */
const product = (a: Matrix, b: Matrix): Matrix => [
  a[0] * b[0] + a[1] * b[2],
  a[0] * b[1] + a[1] * b[3],
  a[2] * b[0] + a[3] * b[2],
  a[2] * b[1] + a[3] * b[3],
  a[4] * b[0] + a[5] * b[2] + b[4],
  a[4] * b[1] + a[5] * b[3] + b[5],
];

/**
 * Left, top, right, bottom, the order in which `Box` is spread into the player's calls.
 */
const boxAt = (view: DataView, at: number): Box => [
  view.getInt32(at, true),
  view.getInt32(at + 4, true),
  view.getInt32(at + 8, true),
  view.getInt32(at + 12, true),
];

/** The picture's box in pixels of the device that it was made for. */
function pictureBox(view: DataView): Box {
  // The frame is in hundredths of a millimetre, so it has to be scaled by the device's resolution,
  // from its size in pixels at 72 and in millimetres at 80.
  const [left, top, right, bottom] = boxAt(view, 24);
  const perMillimetre = (offset: number) => {
    const [pixels, millimetres] = [view.getInt32(72 + offset, true), view.getInt32(80 + offset, true)];
    // Without a size in millimetres, 96 pixels an inch are assumed: a frame 2540 wide then becomes
    // 96 pixels.
    return millimetres === 0 ? 96 / 25.4 : pixels / millimetres;
  };
  const [kx, ky] = [perMillimetre(0) / 100, perMillimetre(4) / 100];
  const frame: Box = [left * kx, top * ky, right * kx, bottom * ky];
  if (frame[2] > frame[0] && frame[3] > frame[1]) return frame;
  const bounds = boxAt(view, 8);
  // The bounds include their last pixel, so 0 to 99 is 100 wide. They serve when the frame is
  // empty or turned round.
  return [bounds[0], bounds[1], bounds[2] + 1, bounds[3] + 1];
}

/** Plays an Enhanced Metafile onto a canvas; null for anything else. */
export function playEmf(bytes: Uint8Array, maxSize: number, debug = false): HTMLCanvasElement | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // The header is the first record and has type 1.
  if (view.getUint32(0, true) !== 1) return null;
  const [left, top, right, bottom] = pictureBox(view);
  const frame = boxAt(view, 24);
  // Turns the frame into pixels at 96 an inch, whatever the device's resolution: 2540 is 25.4 mm
  // and gives 96. A width or height of 0 falls back to the one in device pixels.
  const natural = (hundredths: number, pixels: number) => (hundredths / 100 / 25.4) * 96 || pixels;
  const { canvas, context } = canvasFor(
    natural(frame[2] - frame[0], right - left),
    natural(frame[3] - frame[1], bottom - top),
    maxSize,
    4,
  );
  // Maps device pixels to the canvas, so that the picture's left edge lands on 0 and its right
  // edge on the canvas's width.
  const player = new MetafilePlayer(context, (x, y) => [
    ((x - left) * canvas.width) / (right - left),
    ((y - top) * canvas.height) / (bottom - top),
  ]);
  const objects = new Map<number, GdiObject>();
  // The header's own size, at offset 4, is where the next record starts.
  eachGuarded(recordsFrom(view, view.getUint32(4, true)), debug, (record) =>
    playRecord(record, { bytes, view, player, objects }),
  );
  player.finish();
  return canvas;
}

/**
 * What all records of one picture share. `objects` goes by the numbers that the file itself gives
 * its pens, brushes and fonts.
 */
interface Playing {
  bytes: Uint8Array;
  view: DataView;
  player: MetafilePlayer;
  objects: Map<number, GdiObject>;
}

/** The sixteen-bit twin of each record that holds lists of points. */
const SHORT_POINTS = new Set([85, 86, 87, 88, 89, 90, 91]);

function playRecord({ type, at, end }: Record_, { bytes, view, player, objects }: Playing): void {
  const { state } = player;
  const int = (offset: number) => view.getInt32(at + offset, true);
  const uint = (offset: number) => view.getUint32(at + offset, true);
  const pair = (offset: number): Point => [int(offset), int(offset + 4)];
  const short = SHORT_POINTS.has(type);
  const pointsFrom = (offset: number, count: number): Point[] => {
    const size = short ? 4 : 8;
    // Checked before the array is made, so a count too large for the record stops here instead of
    // reading into the next one.
    if (at + offset + count * size > end) throw new Error('Points beyond the record');
    return Array.from({ length: count }, (_, i) => {
      const from = at + offset + i * size;
      return short
        ? [view.getInt16(from, true), view.getInt16(from + 2, true)]
        : [view.getInt32(from, true), view.getInt32(from + 4, true)];
    });
  };
  // For records with one list: the box from 8 to 24, the count at 24, then the points.
  const points = () => pointsFrom(28, uint(24));
  const matrix = (offset: number): Matrix => {
    const value = (i: number) => view.getFloat32(at + offset + 4 * i, true);
    return [value(0), value(1), value(2), value(3), value(4), value(5)];
  };
  const dib = (header: number, bits: number, usage: number, alpha = false) =>
    decodeDib(bytes, view, { headerOffset: at + header, bitsOffset: at + bits, usage, alpha });
  const lineTo = (to: readonly Point[]) => {
    const last = to.at(-1);
    if (!last) return;
    // While a path is open, lines join it; otherwise they are drawn at once from the current
    // position. Either way the last point becomes the current position.
    if (player.path) {
      // Points are mapped now and not inside the callback, so a later change of the transform
      // doesn't move them.
      for (const [x, y] of to.map((point) => player.pt(point[0], point[1])))
        player.path.push((context) => context.lineTo(x, y));
    } else player.poly([[state.x, state.y], ...to], false);
    [state.x, state.y] = last;
  };

  switch (type) {
    case 9:
      state.windowExtent = pair(8);
      break;
    case 10:
      state.windowOrigin = pair(8);
      break;
    case 11:
      state.viewportExtent = pair(8);
      break;
    case 12:
      state.viewportOrigin = pair(8);
      break;
    case 17:
      state.mapMode = int(8);
      break;
    case 18:
      state.bkMode = int(8);
      break;
    case 19:
      state.fill = int(8);
      break;
    case 22:
      state.align = int(8);
      break;
    case 24:
      state.text = uint(8);
      break;
    case 25:
      state.bk = uint(8);
      break;
    case 27: {
      // The position is kept in the file's own coordinates; the path gets the mapped point.
      [state.x, state.y] = pair(8);
      const [x, y] = player.pt(state.x, state.y);
      player.path?.push((context) => context.moveTo(x, y));
      break;
    }
    case 54:
      lineTo([pair(8)]);
      break;
    case 33:
      player.save();
      break;
    case 34:
      player.restore(int(8));
      break;
    case 35:
      state.xf = matrix(8);
      break;
    case 36: {
      const change = matrix(8);
      // Mode 1 resets, 2 applies the change before the present transform, 3 after it, and others
      // replace it. With a present scale of 2 and a change that moves by 10, x 1 becomes 22 in
      // mode 2 and 12 in mode 3.
      const mode = int(32);
      if (mode === 1) state.xf = [1, 0, 0, 1, 0, 0];
      else state.xf = mode === 2 ? product(change, state.xf) : mode === 3 ? product(state.xf, change) : change;
      break;
    }
    case 30:
      player.intersectClip(...boxAt(view, at + 8));
      break;
    case 75:
      if (uint(8) === 0 || uint(12) === 5) state.clip = null;
      break;

    case 43:
      player.rect(...boxAt(view, at + 8));
      break;
    case 44:
      player.rect(...boxAt(view, at + 8), int(24), int(28));
      break;
    case 42:
      player.ellipse(...boxAt(view, at + 8));
      break;
    case 45:
    case 46:
    case 47:
    case 55:
      player.arc(boxAt(view, at + 8), pair(24), pair(32), type === 47 ? 'pie' : type === 46 ? 'chord' : 'arc');
      break;
    case 3:
    case 4:
    case 86:
    case 87:
      player.poly(points(), type === 3 || type === 86);
      break;
    case 2:
    case 85:
      player.bezier(points(), false);
      break;
    case 5:
    case 88:
      player.bezier(points(), true);
      break;
    case 6:
    case 89:
      lineTo(points());
      break;
    case 7:
    case 8:
    case 90:
    case 91: {
      // The count of lists is at 24 and their lengths start at 32. The limit keeps a wrong count
      // from making an array larger than the record could fill.
      const counts = Array.from({ length: Math.min(uint(24), (end - at) / 4) }, (_, i) => uint(32 + 4 * i));
      // The points of all lists follow the lengths: with two lists they begin at 40. `from` then
      // moves on list by list, so the order of the calls matters.
      let from = 32 + 4 * counts.length;
      const lists = counts.map((count) => {
        const list = pointsFrom(from, count);
        from += count * (short ? 4 : 8);
        return list;
      });
      player.polyPoly(lists, type === 8 || type === 91);
      break;
    }

    case 59:
      player.path = [];
      break;
    case 60:
      // An ended path moves to `lastPath`, where records 62 to 64 find it to fill or stroke and
      // then drop it. Record 68 discards both.
      player.lastPath = player.path;
      player.path = null;
      break;
    case 61:
      player.path?.push((context) => context.closePath());
      break;
    case 62:
    case 63:
    case 64:
      player.fillPath(type === 62 ? 'fill' : type === 63 ? 'both' : 'stroke');
      player.lastPath = null;
      break;
    case 68:
      player.path = null;
      player.lastPath = null;
      break;

    case 38:
      objects.set(uint(8), pen(uint(12), int(16), uint(24)));
      break;
    case 95: {
      const style = uint(28);
      // The width counts for geometric pens alone; cosmetic ones get 0.
      const width = (style & 0xf0000) === 0x10000 ? int(32) : 0;
      // A hollow brush makes the pen one of style 5, which draws nothing.
      objects.set(uint(8), pen(uint(36) === 1 ? 5 : style & 0xffff, width, uint(40)));
      break;
    }
    case 39:
      objects.set(uint(8), brush(uint(12), uint(16), uint(20)));
      break;
    case 94: {
      const image = dib(uint(16), uint(24), uint(12));
      // When the bitmap can't be read the pattern is null, and the grey is passed in any case.
      objects.set(uint(8), brush(6, 0x808080, 0, image && player.context.createPattern(image, 'repeat')));
      break;
    }
    case 93:
      objects.set(uint(8), brush(0, 0x808080));
      break;
    case 82: {
      // The name has room for 32 characters of two bytes and ends at the first null; an empty one
      // becomes Arial.
      const name = new TextDecoder('utf-16le').decode(bytes.subarray(at + 40, Math.min(at + 104, end)));
      objects.set(uint(8), {
        kind: 'font',
        h: int(12),
        esc: int(20),
        w: int(28),
        i: bytes[at + 32] !== 0,
        charset: bytes[at + 35] ?? 0,
        face: name.split('\0', 1)[0] || 'Arial',
      });
      break;
    }
    case 37: {
      const index = uint(8);
      // A set top bit means a stock object: 2 ** 31 + 7 is the black pen. A number that is not
      // found changes nothing.
      const chosen = index >= 2 ** 31 ? STOCK_OBJECTS[index - 2 ** 31] : objects.get(index);
      if (chosen?.kind === 'pen') state.pen = chosen;
      else if (chosen?.kind === 'brush') state.brush = chosen;
      else if (chosen?.kind === 'font') state.font = chosen;
      break;
    }
    case 40:
      // Removes the table's entry alone; a selected object stays in use, since the state holds it
      // by itself.
      objects.delete(uint(8));
      break;

    case 83:
    case 84: {
      const [count, from, spacing] = [uint(44), at + uint(48), uint(72)];
      const wide = type === 84;
      // The count is in characters, so wide text takes twice as many bytes; what lies past the
      // record is cut off.
      const raw = bytes.subarray(from, Math.min(from + count * (wide ? 2 : 1), end));
      const text = wide ? new TextDecoder('utf-16le').decode(raw) : decodeAnsiText(raw);
      // The distances between characters are used only if the whole list fits in the record;
      // otherwise the player gets null.
      const fits = spacing !== 0 && at + spacing + 4 * count <= end;
      player.text(int(36), int(40), text, fits ? Array.from({ length: count }, (_, i) => int(spacing + 4 * i)) : null);
      break;
    }

    case 81: {
      const image = dib(uint(48), uint(56), uint(64));
      const target = { dx: int(24), dy: int(28), dw: int(72), dh: int(76) };
      player.blit(image && { image, sx: int(32), sy: int(36), sw: int(40), sh: int(44) }, target, uint(68));
      break;
    }
    case 76:
    case 77: {
      const target = { dx: int(24), dy: int(28), dw: int(32), dh: int(36) };
      // No bitmap header means no source, so the operation works with the brush alone.
      if (uint(88) === 0) {
        player.patBlt(uint(40), target.dx, target.dy, target.dw, target.dh);
        break;
      }
      const image = dib(uint(84), uint(92), uint(80));
      // Record 76 copies without scaling and has no source size, so it takes the target's.
      const [sw, sh] = type === 77 ? [int(100), int(104)] : [target.dw, target.dh];
      player.blit(image && { image, sx: int(44), sy: int(48), sw, sh }, target, uint(40));
      break;
    }
    case 114: {
      // The third byte of what stands in the place of an operation is the opacity, the fourth tells of one in each pixel.
      const image = dib(uint(84), uint(92), uint(80), bytes[at + 43] === 1);
      if (!image) break;
      player.finish();
      // Saved and restored around the drawing so that the opacity doesn't stay on for later
      // records. A byte of 51 gives 0.2.
      player.context.save();
      player.context.globalAlpha = (bytes[at + 42] ?? 255) / 255;
      const target = { dx: int(24), dy: int(28), dw: int(32), dh: int(36) };
      player.bitmap({ image, sx: int(44), sy: int(48), sw: int(100), sh: int(104) }, target);
      player.context.restore();
      break;
    }
    default:
  }
}
