let allowed = true;

/** False forces terminal colours off; anything else leaves the choice to the terminal and `NO_COLOR`. */
export function setColorEnabled(enabled: boolean | undefined): void {
  allowed = enabled !== false;
}

function style(code: number): (text: string) => string {
  return (text) => (allowed && process.stdout.isTTY && !process.env.NO_COLOR ? `\x1b[${code}m${text}\x1b[0m` : text);
}

/** Terminal styles. Each decides at the moment of the call whether colours are on. */
export const c = {
  red: style(31),
  green: style(32),
  yellow: style(33),
  blue: style(34),
  magenta: style(35),
  cyan: style(36),
  gray: style(90),
  bold: style(1),
  dim: style(2),
};
