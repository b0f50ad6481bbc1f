import { sendWindowEvent } from '@/common/windowEvents';
import { platformHost } from './platformHost';

/** Links that a server delivers may lead to web pages only: other schemes start programs. */
export function webLinkOf(value: unknown): string | undefined {
  const link = typeof value === 'string' ? value.trim() : '';
  return /^https?:\/\//i.test(link) && URL.canParse(link) ? link : undefined;
}

/** Opens a web page outside the studio. Where that fails, the user is given the address. */
export async function openWebLink(given: string): Promise<void> {
  const address = webLinkOf(given);
  if (!address) return;
  const answer = await platformHost.shell.openExternal(address).catch(() => undefined);
  if (!answer?.success) sendWindowEvent('orvex_link_not_opened', { address });
}
