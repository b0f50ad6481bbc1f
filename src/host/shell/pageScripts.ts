/*
 * Collects the facts that pages need from the host and puts them, as JSON, in front of the
 * start-up and worker scripts.
 */
import { type Installation, pageAddresses } from '../installation';
import type { StartupFacts } from './page/facts';
import startupScript from './page/startup?page-script';
import workerScript from './page/worker?page-script';
import type { PageScripts } from './pageFiles';

export function startupFacts(installation: Installation, hasWindow: boolean): StartupFacts {
  const { accountSite, productGateway, makerGateway, serviceDomain } = installation;
  // The gateway addresses are cut down to their origins; a malformed one makes `new URL` throw
  // here.
  return {
    platform: process.platform,
    installation: pageAddresses(installation),
    gateway: {
      domain: serviceDomain,
      origins: [accountSite, productGateway, makerGateway].map(address => new URL(address).origin),
    },
    hasWindow,
  };
}

/** The host's scripts for pages and workers, with the facts in front. Neither leaves a name in the page. */
export function pageScripts(facts: StartupFacts): PageScripts {
  // The outer braces form a block that holds the constant. Without them, a page's later scripts
  // could see `tavrelFacts`, or fail by declaring the same name.
  const withFacts = (script: string) => `{const tavrelFacts=${JSON.stringify(facts)};${script}}`;
  return { startup: withFacts(startupScript), worker: withFacts(workerScript) };
}
