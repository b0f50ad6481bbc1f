import { platformHost } from '../platformHost';

export interface WebBuild {
  build: string;
  version: string;
}

/** The names of a page's scripts hold a fingerprint of all its code. */
export function buildOf(page: Document): WebBuild {
  const scripts = [...page.querySelectorAll('script[type="module"][src]')];
  return {
    build: scripts.map(script => script.getAttribute('src')).join(' '),
    version: page.querySelector('meta[name="version"]')?.getAttribute('content') ?? '',
  };
}

/** The build that is deployed, when it is another than this page of the browser edition runs. */
export async function readWebBuild(): Promise<WebBuild | undefined> {
  if (platformHost.kind !== 'web') return undefined;
  const answer = await fetch('/', { cache: 'no-store' }).catch(() => undefined);
  if (!answer?.ok) return undefined;
  const deployed = buildOf(new DOMParser().parseFromString(await answer.text(), 'text/html'));
  return deployed.build && deployed.build !== buildOf(document).build ? deployed : undefined;
}
