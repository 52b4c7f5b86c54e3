/*
 * Converts a number between units of the same kind, such as two lengths. `convert` tries
 * temperatures first, because their scales have different zero points, and otherwise asks `unit`
 * for the kind and size of both names. `unit` looks for the name as it stands and then for a
 * prefix before a metric unit. Names are case-sensitive, and whatever can't be matched ends in NA.
 */
import { fail, NA } from '../values.ts';

/** Units by what they measure, each as so many of the first. */
const UNITS: Record<string, Record<string, number>> = {
  mass: {
    g: 1,
    sg: 14593.9029372064,
    lbm: 453.59237,
    u: 1.66053886e-24,
    ozm: 28.349523125,
    grain: 0.06479891,
    cwt: 45359.237,
    shweight: 45359.237,
    uk_cwt: 50802.34544,
    lcwt: 50802.34544,
    hweight: 50802.34544,
    stone: 6350.29318,
    ton: 907184.74,
    uk_ton: 1016046.9088,
    LTON: 1016046.9088,
    brton: 1016046.9088,
  },
  distance: {
    m: 1,
    mi: 1609.344,
    Nmi: 1852,
    in: 0.0254,
    ft: 0.3048,
    yd: 0.9144,
    ang: 1e-10,
    ell: 1.143,
    ly: 9460730472580800,
    parsec: 30856775812815532,
    pc: 30856775812815532,
    Picapt: 0.0254 / 72,
    Pica: 0.0254 / 72,
    pica: 0.0254 / 6,
    survey_mi: 6336000 / 3937,
  },
  time: { sec: 1, s: 1, mn: 60, min: 60, hr: 3600, day: 86400, d: 86400, yr: 31557600 },
  pressure: { Pa: 1, p: 1, atm: 101325, at: 101325, mmHg: 133.322, psi: 6894.757293168362, Torr: 101325 / 760 },
  force: { N: 1, dyn: 1e-5, dy: 1e-5, lbf: 4.4482216152605, pond: 0.00980665 },
  energy: {
    J: 1,
    e: 1e-7,
    c: 4.184,
    cal: 4.1868,
    eV: 1.60217646e-19,
    ev: 1.60217646e-19,
    HPh: 2684519.537696173,
    hh: 2684519.537696173,
    Wh: 3600,
    wh: 3600,
    flb: 1.3558179483314,
    BTU: 1055.05585262,
    btu: 1055.05585262,
  },
  power: { W: 1, w: 1, HP: 745.6998715822702, h: 745.6998715822702, PS: 735.49875 },
  magnetism: { T: 1, ga: 1e-4 },
  volume: {
    l: 1,
    L: 1,
    lt: 1,
    tsp: 0.00492892159375,
    tspm: 0.005,
    tbs: 0.01478676478125,
    oz: 0.0295735295625,
    cup: 0.2365882365,
    pt: 0.473176473,
    us_pt: 0.473176473,
    uk_pt: 0.56826125,
    qt: 0.946352946,
    uk_qt: 1.1365225,
    gal: 3.785411784,
    uk_gal: 4.54609,
    m3: 1000,
    'm^3': 1000,
    in3: 0.016387064,
    'in^3': 0.016387064,
    ft3: 28.316846592,
    'ft^3': 28.316846592,
    yd3: 764.554857984,
    'yd^3': 764.554857984,
    ang3: 1e-27,
    'ang^3': 1e-27,
    barrel: 158.987294928,
    bushel: 35.23907016688,
    MTON: 1132.67386368,
    GRT: 2831.6846592,
    regton: 2831.6846592,
    mi3: 4168181825440.5796,
    'mi^3': 4168181825440.5796,
    Nmi3: 6352182208000,
    'Nmi^3': 6352182208000,
    ly3: 8.46786664623715e50,
    'ly^3': 8.46786664623715e50,
    Picapt3: (0.0254 / 72) ** 3 * 1000,
    'Picapt^3': (0.0254 / 72) ** 3 * 1000,
    Pica3: (0.0254 / 72) ** 3 * 1000,
    'Pica^3': (0.0254 / 72) ** 3 * 1000,
  },
  area: {
    m2: 1,
    'm^2': 1,
    ha: 10000,
    ar: 100,
    Morgen: 2500,
    uk_acre: 4046.8564224,
    us_acre: 4046.872609874252,
    in2: 0.00064516,
    'in^2': 0.00064516,
    ft2: 0.09290304,
    'ft^2': 0.09290304,
    yd2: 0.83612736,
    'yd^2': 0.83612736,
    mi2: 2589988.110336,
    'mi^2': 2589988.110336,
    Nmi2: 3429904,
    'Nmi^2': 3429904,
    ang2: 1e-20,
    'ang^2': 1e-20,
    ly2: 8.95054210748189e31,
    'ly^2': 8.95054210748189e31,
    Picapt2: (0.0254 / 72) ** 2,
    'Picapt^2': (0.0254 / 72) ** 2,
    Pica2: (0.0254 / 72) ** 2,
    'Pica^2': (0.0254 / 72) ** 2,
  },
  information: { bit: 1, byte: 8 },
  speed: {
    'm/s': 1,
    'm/sec': 1,
    'm/h': 1 / 3600,
    'm/hr': 1 / 3600,
    mph: 0.44704,
    kn: 1852 / 3600,
    admkn: 1853.184 / 3600,
  },
};

/**
 * Only these may take a prefix: "km" is known, "kft" isn't. Each has to be a name in `UNITS` as
 * well, since `unit` looks up the rest there.
 */
const METRIC = new Set(
  'g u m ang ly parsec pc sec s Pa p atm at mmHg Torr N dyn dy pond J e c cal eV ev Wh wh W w T ga l L lt m3 m^3 m2 m^2 ar ang3 ang^3 ang2 ang^2 bit byte m/s m/sec m/h m/hr'.split(
    ' ',
  ),
);
/**
 * Both "da" and "e" stand for ten.
 */
const PREFIXES: Record<string, number> = {
  Y: 1e24,
  Z: 1e21,
  E: 1e18,
  P: 1e15,
  T: 1e12,
  G: 1e9,
  M: 1e6,
  k: 1e3,
  h: 1e2,
  da: 10,
  e: 10,
  d: 0.1,
  c: 0.01,
  m: 1e-3,
  u: 1e-6,
  n: 1e-9,
  p: 1e-12,
  f: 1e-15,
  a: 1e-18,
  z: 1e-21,
  y: 1e-24,
};
const BINARY: Record<string, number> = {
  ki: 2 ** 10,
  Mi: 2 ** 20,
  Gi: 2 ** 30,
  Ti: 2 ** 40,
  Pi: 2 ** 50,
  Ei: 2 ** 60,
  Zi: 2 ** 70,
  Yi: 2 ** 80,
};

function unit(name: string): { kind: string; size: number } | null {
  for (const [kind, sizes] of Object.entries(UNITS)) {
    // Whole names go before prefixes, so "pc" is the entry of that name and not "p" before "c".
    if (Object.hasOwn(sizes, name)) return { kind, size: sizes[name] ?? 1 };
  }
  for (const prefixes of [BINARY, PREFIXES]) {
    for (const [prefix, factor] of Object.entries(prefixes)) {
      const rest = name.slice(prefix.length);
      // A prefix that doesn't work out only moves the loop on: in "dang", "da" leaves "ng", which
      // is no unit, and "d" then leaves "ang".
      if (!name.startsWith(prefix) || !METRIC.has(rest)) continue;
      // Powers of 1024 are for information only. A "kibyte" is 8 * 1024 = 8192 bits.
      if (prefixes === BINARY && rest !== 'bit' && rest !== 'byte') continue;
      // The rest is a whole name in `UNITS`, so this call goes no deeper, and a name can't carry
      // two prefixes.
      const base = unit(rest);
      // A square kilometre has a million square metres.
      const dimension = Number(/[23]$/.exec(rest)?.[0] ?? 1);
      // The prefix counts once per dimension, told by the last digit of the name: "cm3" is 1000 *
      // 0.01 ** 3, about 0.001 litres.
      if (base) return { kind: base.kind, size: base.size * factor ** dimension };
    }
  }
  return null;
}

/** Degrees of heat begin at different points: so many units to a kelvin, and the value at 0 K. */
const TEMPERATURES: Record<string, [perKelvin: number, atZero: number]> = {
  C: [1, -273.15],
  cel: [1, -273.15],
  F: [1.8, -459.67],
  fah: [1.8, -459.67],
  K: [1, 0],
  kel: [1, 0],
  Rank: [1.8, 0],
  Reau: [0.8, -218.52],
};

export function convert(value: number, from: string, to: string): number {
  const [hot, cold] = [TEMPERATURES[from], TEMPERATURES[to]];
  // The value goes to kelvin and from there to the other scale: 212 F is (212 + 459.67) / 1.8 =
  // 373.15 K, less 273.15 gives 100 C. Fifteen digits drop the noise of binary fractions, and the
  // same unit on both sides returns the value untouched.
  if (hot && cold)
    return from === to ? value : Number((((value - hot[1]) / hot[0]) * cold[0] + cold[1]).toPrecision(15));
  // `unit` knows no temperature names, so a temperature against any other unit gives null here and
  // fails.
  const [a, b] = [unit(from), unit(to)];
  // Both sizes refer to the first unit of their kind: 1 mi to km is 1609.344 / 1000 = 1.609344.
  return a && b && a.kind === b.kind ? (value * a.size) / b.size : fail(NA);
}
