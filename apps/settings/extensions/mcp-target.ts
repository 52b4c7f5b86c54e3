import type { McpServerDef } from '../../../src/common/config.ts';
import { isSecretName } from '../../../src/common/secret-names.ts';

/** Where a server is found, without what one would log in with. */
export function mcpTarget({ url, command, args = [] }: McpServerDef): string {
  if (url) {
    const parsed = URL.parse(url);
    return parsed ? parsed.origin + parsed.pathname : url.replace(/[?#].*$/, '').replace(/\/\/[^/@]*@/, '//');
  }
  const shown = args.map((arg, i) => {
    const [name = '', value] = arg.split(/=(.*)/s, 2);
    if (value !== undefined) return isSecretName(name) ? `${name}=***` : arg;
    const option = args[i - 1] ?? '';
    return option.startsWith('-') && !option.includes('=') && isSecretName(option) ? '***' : arg;
  });
  return [command, ...shown].filter(Boolean).join(' ');
}
