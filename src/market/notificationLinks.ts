import '@/account/events';
import '@/console/events';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';

const hubSections = ['works', 'trades', 'library', 'earnings', 'rebates', 'invites', 'promoters'];

/** What follows a notification's link: a work, an auction or a section of the hub. Nothing for any other. */
export function openerOfLink(link: string): (() => void) | undefined {
  const [, place, id = ''] = /^\/(works|auctions|hub)\/([\w-]+)$/.exec(link) ?? [];
  if (place === 'hub') {
    if (!hubSections.includes(id)) return undefined;
    return () => sendWindowEvent('orvex_open_account_hub', { section: id });
  }
  if (!place || !isHeard('orvex_open_prompt_plaza')) return undefined;
  return () => sendWindowEvent('orvex_open_prompt_plaza', place === 'works' ? { work: id } : { auction: id });
}
