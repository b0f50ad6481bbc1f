import { lendObjectUrl } from '@/storage/media/assetBytes';

export type PlayableKind = 'video' | 'audio';

interface Probe<Value> {
  kind: PlayableKind;
  timeoutMs: number;
  failureText: string;
  timeoutText: string;
  /** Runs whenever the element has learned something; nothing waits for more. */
  read(element: HTMLVideoElement): Value | undefined;
}

/** Reads a medium's metadata and lets go of it again, whatever happens. */
export function probeElement<Value>(url: string, probe: Probe<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const element = document.createElement(probe.kind) as HTMLVideoElement;
    const listening = new AbortController();
    const { signal } = listening;
    function settle(answer: () => void) {
      clearTimeout(timer);
      listening.abort();
      element.removeAttribute('src');
      element.load();
      answer();
    }
    const timer = setTimeout(() => settle(() => reject(new Error(probe.timeoutText))), probe.timeoutMs);
    for (const event of ['loadedmetadata', 'durationchange', 'resize', 'loadeddata']) {
      element.addEventListener(
        event,
        () => {
          const value = probe.read(element);
          if (value !== undefined) settle(() => resolve(value));
        },
        { signal },
      );
    }
    element.addEventListener('error', () => settle(() => reject(new Error(probe.failureText))), { signal });
    element.preload = 'metadata';
    element.muted = true;
    element.src = url;
  });
}

/** Lends the medium's bytes as a temporary address, whole and in memory. */
export async function withWholeFile<Value>(
  url: string,
  toBlob: (url: string) => Promise<Blob>,
  read: (url: string) => Promise<Value>,
): Promise<Value> {
  const lent = lendObjectUrl(await toBlob(url));
  try {
    return await read(lent.url);
  } finally {
    lent.revoke();
  }
}
