/*
 * Replaces the global `fetch` and `XMLHttpRequest.prototype.open` with versions that put each
 * address through `requestAddress` before calling the saved native functions.
 */
import { requestAddress } from './addresses';

/** Lets `fetch` and `XMLHttpRequest` load `asset:` addresses and read the gateway's answers. Works in workers too. */
export function openRequestRoads(): void {
  const nativeFetch = globalThis.fetch;
  globalThis.fetch = (input, init) => {
    if (!(input instanceof Request)) return nativeFetch(requestAddress(String(input)), init);
    const address = requestAddress(input.url);
    // A Request's URL is read-only, so a changed address needs a new Request that copies the rest
    // from the old one.
    return address === input.url ? nativeFetch(input, init) : nativeFetch(new Request(address, input), init);
  };

  const nativeOpen = XMLHttpRequest.prototype.open;
  XMLHttpRequest.prototype.open = function open(
    this: XMLHttpRequest,
    method: string,
    url: string | URL,
    ...rest: unknown[]
  ) {
    // The native `open` takes an explicit undefined for false, so a missing `isAsync` has to
    // become true.
    const [isAsync = true, user, password] = rest as [boolean?, string?, string?];
    nativeOpen.call(this, method, requestAddress(String(url)), isAsync, user, password);
  };
}
