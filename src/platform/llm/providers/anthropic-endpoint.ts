/*
 * Gives the base address, without a trailing slash, and the headers for calls to the Anthropic
 * API, using the configured service address when `baseURL` is empty.
 */
import { SERVICE_ADDRESSES } from '../../foundation/service-addresses.ts';
import { withoutTrailingSlash, type ProviderEndpoint } from '../http.ts';

export function anthropicBase({ baseURL }: ProviderEndpoint): string {
  return withoutTrailingSlash(baseURL || SERVICE_ADDRESSES.anthropicApi);
}

export function anthropicHeaders({ apiKey = '' }: ProviderEndpoint): Record<string, string> {
  return { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' };
}
