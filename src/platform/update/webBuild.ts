import { platformHost } from '../platformHost';

export interface WebBuild {
  build: string;
  version: string;
}

/** The name of a page's script holds a fingerprint of all its code. */
export function buildOf(page: Document): WebBuild {
  return {
    build: page.querySelector('script[type="module"][src]')?.getAttribute('src') ?? '',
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
