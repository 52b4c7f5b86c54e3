/** Prints each picture of a page on a sheet of that page's size, as documents may have sheets of several. */
export class PaperSheets {
  /** Belongs beside the pictures for as long as they are printed. */
  readonly style = document.createElement('style');
  readonly #names = new Map<string, string>();

  /** Sizes are points. */
  place(picture: HTMLElement, width: number, height: number): void {
    const size = `${width}pt ${height}pt`;
    let name = this.#names.get(size);
    if (!name) {
      name = `sheet-${this.#names.size + 1}`;
      this.#names.set(size, name);
      this.style.append(`@page ${name} { margin: 0; size: ${size} }\n`);
    }
    picture.style.setProperty('page', name);
  }
}
