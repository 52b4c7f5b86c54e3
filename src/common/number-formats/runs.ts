import type { Token } from './format-code.ts';

/** Text, or a mark for whoever draws the cell. */
export type Run = { s: string } | { pad: string } | { fill: string };

/** A value in its format, as it is written piece by piece. */
export class Runs {
  text = '';
  readonly segs: Run[] = [];
  private plain = '';

  add(text: string): void {
    this.text += text;
    this.plain += text;
  }

  /** Writes a token that shows the same for every value. */
  show(token: Token): void {
    switch (token.t) {
      case 'lit':
        this.add(token.s);
        break;
      case 'pad':
        this.mark({ pad: token.ch });
        this.text += ' ';
        break;
      case 'fill':
        this.mark({ fill: token.ch });
        break;
      case '.':
      case ',':
      case '%':
      case '/':
        this.add(token.t);
        break;
      default:
    }
  }

  end(): Run[] {
    if (this.plain) this.segs.push({ s: this.plain });
    this.plain = '';
    return this.segs;
  }

  private mark(run: Run): void {
    this.end();
    this.segs.push(run);
  }
}
