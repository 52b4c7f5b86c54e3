const DWORD = /^(?:0|[1-9]\d{0,9})$/;
const MAPPED = /^::ffff:(?:(\d+\.\d+\.\d+\.\d+)|([0-9a-f]{1,4}):([0-9a-f]{1,4}))$/;
const NAT64 = /^64:ff9b(?::1)?::(?:(\d+\.\d+\.\d+\.\d+)|(?:([0-9a-f]{1,4}):)?([0-9a-f]{1,4}))$/;

const LOCAL = new Set(['', 'localhost', '::1', '::', '::0', '0.0.0.0']);
const PRIVATE_V4 = /^(?:127|10|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01]))\./;

/**
 * Whether a host is empty or names a loopback, private, shared, link-local or unique-local address, also one wrapped
 * in an IPv6 address. It looks at the text alone: names are resolved, and odd IPv4 spellings parsed, by the caller.
 */
export function isPrivateHost(host: string): boolean {
  const text = host.toLowerCase().replace(/^\[|\]$/g, '');
  const address = embeddedIpv4(text) ?? text;
  if (LOCAL.has(address) || PRIVATE_V4.test(address)) return true;
  if (isIpv4(address)) {
    const [first, second = 0] = address.split('.').map(Number);
    return first === 100 && second >= 64 && second <= 127;
  }
  return address.includes(':') && /^(?:f[cd]|fe[89ab][0-9a-f][:%])/.test(address);
}

/** Four groups of one to three digits, each at most 255. */
export function isIpv4(text: string): boolean {
  return /^\d{1,3}(?:\.\d{1,3}){3}$/.test(text) && text.split('.').every((group) => Number(group) <= 255);
}

function embeddedIpv4(text: string): string | undefined {
  if (DWORD.test(text)) return Number(text) <= 0xffffffff ? ipv4FromDword(Number(text)) : undefined;
  const wrapped = MAPPED.exec(text) ?? NAT64.exec(text);
  if (!wrapped) return undefined;
  const [, quad, high = '0', low = '0'] = wrapped;
  return quad ?? ipv4FromDword(parseInt(high, 16) * 0x10000 + parseInt(low, 16));
}

function ipv4FromDword(value: number): string {
  return [24, 16, 8, 0].map((shift) => (value >>> shift) & 0xff).join('.');
}
