import { platformHost } from './platformHost';

/** Links that a server delivers may lead to web pages only: other schemes start programs. */
export function webLinkOf(value: unknown): string | undefined {
  const link = typeof value === 'string' ? value.trim() : '';
  return /^https?:\/\//i.test(link) && URL.canParse(link) ? link : undefined;
}

/** Opens a web page outside the studio. */
export function openWebLink(address: string): void {
  const link = webLinkOf(address);
  if (link) void platformHost.shell.openExternal(link);
}
