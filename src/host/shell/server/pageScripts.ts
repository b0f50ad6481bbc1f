import type { GatewayPlaces } from '@/common/bridge/roads';
import type { Installation } from '../../installation';
import agentFrameScript from '../page/agentFrame?page-script';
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

/** Begins the console message of a start-up script that has failed, and so has no bridge to tell the host by. */
export const startupFailurePrefix = 'The start-up script failed: ';

/** The host's scripts for pages and workers, with the facts in front. Neither leaves a name in the page. */
export function pageScripts(facts: StartupFacts): PageScripts {
  const withFacts = (script: string) => `{const tavrelFacts=${JSON.stringify(facts)};${script}}`;
  const onFailure = `console.error('${startupFailurePrefix}'+(error?.stack??error));throw error`;
  return {
    startup: `try${withFacts(startupScript)}catch(error){${onFailure}}`,
    worker: withFacts(workerScript),
  };
}

/** The script that runs first in the agent's page, which learns only the studio's address. */
export function agentFrameScriptFor(facts: {
  platform: string;
  hasWindow: boolean;
  studioOrigin: string;
  devUi: boolean;
}): string {
  const { platform, hasWindow, ...agentFacts } = facts;
  const tavrelFacts = { platform, hasWindow };
  const named = Object.entries({ tavrelFacts, agentFacts }).map(
    ([name, value]) => `${name}=${JSON.stringify(value)}`,
  );
  return `{const ${named.join(',')};${agentFrameScript}}`;
}
