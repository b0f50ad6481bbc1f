type HeaderHook = (url: string) => Record<string, string> | undefined;

let hook: HeaderHook | undefined;

/** Lets an installation add headers to the requests of some addresses; answers how to stop that. */
export function setHeaderHook(next: HeaderHook): () => void {
  hook = next;
  return () => {
    if (hook === next) hook = undefined;
  };
}

/** The additional headers of every request to this address. */
export function extraHeadersFor(url: string): Record<string, string> {
  return hook?.(url) ?? {};
}

/** True when the hook changed a request; its errors say so, since another road might have worked. */
export function hookFlag(headers: Record<string, string>): boolean {
  return Object.keys(headers).length > 0;
}
