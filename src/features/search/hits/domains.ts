import { asText } from '../../../common/json.ts';
import { isIpv4, isPrivateHost } from '../../../platform/net/private-host.ts';

const DOMAIN_MAX = 20;
const HOST_RE = /^[a-z\d.-]+$/;

export interface DomainFilter {
  allowed: readonly string[];
  blocked: readonly string[];
}

/** A host for comparisons: in lower case, without scheme, path, port or a leading "www.". */
export function normalizeHost(raw: string): string {
  return raw
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, '')
    .replace(/\/.*/s, '')
    .replace(/:\d+$/, '')
    .replace(/^www\./, '');
}

/** Whether the host is the domain or lies under it. */
export function hostMatches(host: string, domain: string): boolean {
  const parent = normalizeHost(domain);
  return parent !== '' && `.${normalizeHost(host)}`.endsWith(`.${parent}`);
}

/** A blocked entry wins over an allowed one. */
export function hostAllowed(host: string, { allowed, blocked }: DomainFilter): boolean {
  const matches = (domain: string) => hostMatches(host, domain);
  return host !== '' && !blocked.some(matches) && (allowed.length === 0 || allowed.some(matches));
}

/** The normalised hosts of an argument. They go into queries as operators, so anything but a public name throws. */
export function validateDomainList(list: unknown, field: string): string[] {
  if (list == null) return [];
  if (!Array.isArray(list)) throw new Error(`${field} must be an array of hostnames`);
  if (list.length > DOMAIN_MAX) throw new Error(`${field} supports at most ${DOMAIN_MAX} entries`);
  return list.map(asText).map((entry) => {
    const host = normalizeHost(entry);
    if (HOST_RE.test(host) && host.includes('.') && !isIpv4(host) && !isPrivateHost(host) && !/\s/.test(entry)) {
      return host;
    }
    throw new Error(`${field} invalid hostname: ${entry}`);
  });
}
