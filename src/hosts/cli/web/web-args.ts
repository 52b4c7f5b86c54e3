export interface WebArgs {
  port?: number;
  host?: string;
  token?: string;
  open?: boolean;
}

/** Unknown words are ignored, and an option takes the next word as its value whatever that is. */
export function parseWebArgs(argv: readonly string[]): WebArgs {
  const args: WebArgs = {};
  const words = argv.values();
  for (const word of words) {
    if (word === '--port' || word === '-p') args.port = Number(words.next().value);
    else if (word === '--host') args.host = words.next().value;
    else if (word === '--token') args.token = words.next().value;
    else if (word === '--open') args.open = true;
  }
  return args;
}

/** The command line wins over the environment; what neither gives is left to the configuration. */
export function listenOptions({ host, port, token }: WebArgs, env = process.env): Omit<WebArgs, 'open'> {
  return {
    host: host || env.OSTREL_WEB_HOST || undefined,
    port: port ?? (env.OSTREL_WEB_PORT ? Number(env.OSTREL_WEB_PORT) : undefined),
    token: token ?? env.OSTREL_WEB_TOKEN,
  };
}
