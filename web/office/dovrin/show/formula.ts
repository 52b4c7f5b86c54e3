/** The formulas that animations give for places and sizes, as "#ppt_x+(cos(-2*pi*(1-$))*-#ppt_x)*(1-$)". */

const FUNCTIONS: Readonly<Record<string, (...values: number[]) => number>> = {
  abs: Math.abs,
  acos: Math.acos,
  asin: Math.asin,
  atan: Math.atan,
  ceil: Math.ceil,
  cos: Math.cos,
  cosh: Math.cosh,
  deg: (angle) => (angle * 180) / Math.PI,
  exp: Math.exp,
  floor: Math.floor,
  ln: Math.log,
  max: Math.max,
  min: Math.min,
  rad: (angle) => (angle * Math.PI) / 180,
  rand: (limit = 1) => Math.random() * limit,
  sin: Math.sin,
  sinh: Math.sinh,
  sqrt: Math.sqrt,
  tan: Math.tan,
  tanh: Math.tanh,
};

/**
 * The sticky flag makes each match begin where the last one ended, so reading stops at the first
 * character that fits no token.
 */
const TOKEN = /\s*(\d+\.?\d*(?:e[+-]?\d+)?|\.\d+|[#$]?[a-z_][\w.]*|\$|[-+*/^(),])/iy;

function tokens(text: string): string[] {
  const found: string[] = [];
  TOKEN.lastIndex = 0;
  for (let match = TOKEN.exec(text); match; match = TOKEN.exec(text)) found.push(match[1] ?? '');
  return found;
}

/** Works out a formula; NaN for what is none. */
export function evaluate(text: string, variables: Readonly<Record<string, number>>): number {
  const rest = tokens(text);
  // Removes the next token only if it is one of `signs`. When none is left, 'end' stands in, which
  // matches no sign.
  const take = (...signs: string[]): string | undefined =>
    signs.includes(rest[0] ?? 'end') ? rest.shift() : undefined;

  // Each level calls the one that binds tighter: sum, product, signed, power, single. So 1+2*3^2
  // gives 1+(2*9) = 19.
  function sum(): number {
    let value = product();
    for (let sign = take('+', '-'); sign; sign = take('+', '-')) value += sign === '+' ? product() : -product();
    return value;
  }
  function product(): number {
    let value = signed();
    for (let sign = take('*', '/'); sign; sign = take('*', '/'))
      value = sign === '*' ? value * signed() : value / signed();
    return value;
  }
  function signed(): number {
    if (take('-')) return -signed();
    take('+');
    return power();
  }
  // The exponent is read by `signed`, so 2^-1 works and 2^3^2 is 2^9. A minus in front takes the
  // whole power: -2^2 is -4.
  function power(): number {
    const base = single();
    return take('^') ? base ** signed() : base;
  }
  function single(): number {
    const token = rest.shift() ?? '';
    if (token === '(') {
      const value = sum();
      take(')');
      return value;
    }
    const call = FUNCTIONS[token.toLowerCase()];
    if (call && take('(')) {
      const values = [sum()];
      while (take(',')) values.push(sum());
      take(')');
      return call(...values);
    }
    // An unknown name parses to NaN, which spreads through the arithmetic. That is how callers
    // tell plain words such as "visible" from numbers.
    return variables[token] ?? Number.parseFloat(token);
  }
  return rest.length > 0 ? sum() : Number.NaN;
}
