/** A card's size in cells. A rigid one never grows. */
export interface Span {
  id: string;
  cw: number;
  ch: number;
  rigid: boolean;
}

/** A span at the row and column of its top left cell. */
export interface Tile extends Span {
  r: number;
  c: number;
}

type Block = Pick<Tile, 'r' | 'c' | 'cw' | 'ch'>;

export const cellsOf = ({ cw, ch }: Span): number => cw * ch;

/** A grid of a fixed width that knows which cells are taken. */
function createGrid(columns: number) {
  const taken = new Set<number>();
  const cellAt = ({ r, c, cw }: Block, index: number) => (r + Math.floor(index / cw)) * columns + c + (index % cw);
  return {
    bentoFree(block: Block): boolean {
      if (block.c + block.cw > columns) return false;
      for (let index = 0; index < block.cw * block.ch; index++) if (taken.has(cellAt(block, index))) return false;
      return true;
    },
    bentoFill(block: Block): void {
      for (let index = 0; index < block.cw * block.ch; index++) taken.add(cellAt(block, index));
    },
  };
}

/** Places spans, none wider than `columns`, each at the first spot that fits, then stretches them over the holes. */
export function bentoPackCols(spans: readonly Span[], columns: number): { tiles: Tile[]; rows: number } {
  const placing = createGrid(columns);
  const tiles = spans.map((span) => {
    const tile = { ...span, r: 0, c: 0 };
    while (!placing.bentoFree(tile)) {
      tile.c = (tile.c + 1) % columns;
      if (tile.c === 0) tile.r++;
    }
    placing.bentoFill(tile);
    return tile;
  });
  const rows = Math.max(...tiles.map(({ r, ch }) => r + ch));
  justifyBentoRows(tiles, columns);
  growIntoHoles(tiles, columns, rows);
  return { tiles, rows };
}

/** Shares a row's spare columns among its tiles, where they are equally high and have their band to themselves. */
function justifyBentoRows(tiles: Tile[], columns: number): void {
  for (const [top, row] of Map.groupBy(tiles, ({ r }) => r)) {
    const height = row[0]?.ch ?? 0;
    const inBand = tiles.filter(({ r, ch }) => r < top + height && r + ch > top);
    const flexible = row.sort((a, b) => a.c - b.c).filter(({ rigid }) => !rigid);
    const spare = () => row.reduce((left, { cw }) => left - cw, columns);
    if (inBand.length > row.length || row.some(({ ch }) => ch !== height) || flexible.length === 0) continue;

    const perColumn = spare() / flexible.reduce((sum, { cw }) => sum + cw, 0);
    const shares = flexible.map((tile) => ({ tile, share: tile.cw * perColumn }));
    for (const { tile, share } of shares) tile.cw += Math.floor(share);
    for (const { tile } of shares.sort((a, b) => (b.share % 1) - (a.share % 1)).slice(0, spare())) tile.cw++;

    let column = 0;
    for (const tile of row) {
      tile.c = column;
      column += tile.cw;
    }
  }
}

function growIntoHoles(tiles: Tile[], columns: number, rows: number): void {
  const grid = createGrid(columns);
  for (const tile of tiles) grid.bentoFill(tile);

  function growOnce(tile: Tile): boolean {
    const { r, c, cw, ch } = tile;
    if (grid.bentoFree({ r, c: c + cw, cw: 1, ch })) tile.cw++;
    else if (r + ch < rows && grid.bentoFree({ r: r + ch, c, cw, ch: 1 })) tile.ch++;
    else return false;
    grid.bentoFill(tile);
    return true;
  }

  // A tile that cannot grow now never will, since cells only ever fill up.
  let growing = tiles.filter(({ rigid }) => !rigid).reverse();
  while (growing.length > 0) growing = growing.filter(growOnce);
}
