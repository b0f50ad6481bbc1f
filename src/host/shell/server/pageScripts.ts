import type { GatewayPlaces } from '@/common/bridge/roads';
import type { Installation } from '../../installation';
import type { StartupFacts } from '../page/facts';
import startupScript from '../page/startup?page-script';
import workerScript from '../page/worker?page-script';
import type { PageScripts } from './pageFiles';

/** Whose answers pages read through the host. */
export function gatewayPlaces(installation: Installation): GatewayPlaces {
  const { accountSite, productGateway, makerGateway, serviceDomain } = installation;
  const origins = [accountSite, productGateway, makerGateway].map(address => new URL(address).origin);
  return { domain: serviceDomain, origins };
}

/** The host's scripts for pages and workers, with the facts in front. Neither leaves a name in the page. */
export function pageScripts(facts: StartupFacts): PageScripts {
  const withFacts = (script: string) => `{const tavrelFacts=${JSON.stringify(facts)};${script}}`;
  return { startup: withFacts(startupScript), worker: withFacts(workerScript) };
}
