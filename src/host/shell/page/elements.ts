/*
 * Lets the page write `asset:` addresses while the browser loads them from the host's asset road.
 * Properties, attributes, style sheet methods and `Audio` are replaced on their prototypes or
 * globally: values are translated on the way in by `translate` or `toLoadable`, and where the page
 * reads them back, `toWritten` restores its own form. What passes none of these, such as parsed
 * markup, is caught by a mutation observer. Nothing that stands in the document before
 * `loadAssetsEverywhere` runs is searched.
 */
import { mayHoldAsset, requestAddress, toLoadable, toWritten } from './addresses';

const addressAttributes = new Set(['src', 'srcset', 'poster', 'href', 'xlink:href', 'style']);

/**
 * Each name must be the prototype's own, since inherited ones are not looked up: `src` of a video
 * is therefore found at HTMLMediaElement, its `poster` at HTMLVideoElement.
 */
const addressProperties: readonly [{ prototype: object }, readonly string[]][] = [
  [HTMLImageElement, ['src', 'srcset', 'currentSrc']],
  [HTMLMediaElement, ['src', 'currentSrc']],
  [HTMLVideoElement, ['poster']],
  [HTMLSourceElement, ['src', 'srcset']],
  [HTMLTrackElement, ['src']],
  [HTMLAnchorElement, ['href']],
];

/** With `crossOrigin` the page wants the pixels as well, which the gateway's own answers don't allow it. */
function translate(element: Element, name: string, value: unknown): string {
  // Read at the moment `src` is set. A picture that gets `crossOrigin` first has a gateway address
  // sent over the gateway road; one that gets it afterwards keeps the direct address.
  const wantsPixels = name === 'src' && (element as Partial<HTMLImageElement>).crossOrigin;
  return wantsPixels ? requestAddress(String(value)) : toLoadable(String(value));
}

function translateProperty(prototype: object, name: string) {
  const native = Object.getOwnPropertyDescriptor(prototype, name);
  const { get, set } = native ?? {};
  if (!get) return;
  Object.defineProperty(prototype, name, {
    ...native,
    get(this: Element) {
      return toWritten(get.call(this));
    },
    set:
      set &&
      function assign(this: Element, value: unknown) {
        set.call(this, translate(this, name, value));
      },
  });
}

function translateAttributes() {
  // Taken before they are replaced, as the new methods call them; looked up later they would call
  // themselves.
  const { setAttribute, setAttributeNS, getAttribute } = Element.prototype;
  Element.prototype.setAttribute = function set(name, value) {
    setAttribute.call(this, name, addressAttributes.has(name) ? translate(this, name, value) : value);
  };
  Element.prototype.setAttributeNS = function set(space, name, value) {
    setAttributeNS.call(
      this,
      space,
      name,
      addressAttributes.has(name) ? translate(this, name, value) : value,
    );
  };
  Element.prototype.getAttribute = function get(name) {
    const value = getAttribute.call(this, name);
    // A missing attribute stays null and an empty one stays empty.
    return value && addressAttributes.has(name) ? toWritten(value) : value;
  };
}

function translateSheets() {
  const { insertRule, replace, replaceSync } = CSSStyleSheet.prototype;
  CSSStyleSheet.prototype.insertRule = function insert(rule, index) {
    return insertRule.call(this, toLoadable(rule), index);
  };
  CSSStyleSheet.prototype.replace = function write(text) {
    return replace.call(this, toLoadable(text));
  };
  CSSStyleSheet.prototype.replaceSync = function write(text) {
    replaceSync.call(this, toLoadable(text));
  };
}

/** `new Audio(address)` sets the address without passing the property. */
function translateAudio() {
  const NativeAudio = Audio;
  // An ordinary function, because pages call it with `new`; the element it returns takes the place
  // of the new object. Setting `src` then passes the translated property.
  globalThis.Audio = function createAudio(address?: string) {
    const audio = new NativeAudio();
    audio.preload = 'auto';
    if (address !== undefined) audio.src = address;
    return audio;
  } as unknown as typeof Audio;
  // Keeps `instanceof Audio` true for these elements.
  globalThis.Audio.prototype = NativeAudio.prototype;
}

/** What is dropped or pasted may come from a picture of this page. */
function translateTransfers() {
  const { getData } = DataTransfer.prototype;
  DataTransfer.prototype.getData = function read(format) {
    return toWritten(getData.call(this, format));
  };
}

/**
 * Selects elements with an `asset:` address in one of the attributes, and every `style` element,
 * whose text no selector can test. The colon in `xlink:href` must be escaped to be valid in a
 * selector.
 */
const untranslated = [...addressAttributes]
  .map(name => `[${name.replace(':', '\\:')}*="asset://"]`)
  .concat('style')
  .join();

function translateElement(element: Element) {
  for (const { name, value } of [...element.attributes]) {
    // Calls the replaced `setAttribute`, which does the translating.
    if (addressAttributes.has(name) && mayHoldAsset(value)) element.setAttribute(name, value);
  }
  if (element instanceof HTMLStyleElement) element.childNodes.forEach(translateText);
}

function translateText(node: Node) {
  const text = node.nodeValue ?? '';
  // Only text directly in a `style` element is changed; an `asset:` address that the page shows as
  // text stays as it is.
  if (node.parentNode instanceof HTMLStyleElement && mayHoldAsset(text)) node.nodeValue = toLoadable(text);
}

/**
 * Markup, the text of style sheets and the properties of `element.style` can only be translated once they are there.
 * Observers run before the page is drawn again, so nothing has failed to load by then.
 */
function translateChanges(changes: MutationRecord[]) {
  for (const { type, target, addedNodes } of changes) {
    if (type === 'attributes') translateElement(target as Element);
    if (type === 'characterData') translateText(target);
    for (const node of addedNodes) {
      translateText(node);
      if (!(node instanceof Element)) continue;
      // `querySelectorAll` finds only descendants, so the added node itself is tested apart.
      if (node.matches(untranslated)) translateElement(node);
      for (const inner of node.querySelectorAll(untranslated)) translateElement(inner);
    }
  }
}

/** Makes `asset:` addresses load wherever the page puts them. */
export function loadAssetsEverywhere(): void {
  for (const [{ prototype }, names] of addressProperties) {
    for (const name of names) translateProperty(prototype, name);
  }
  translateAttributes();
  translateSheets();
  translateAudio();
  translateTransfers();
  // Of the attributes only `style` is watched, since `element.style` changes it without
  // `setAttribute`. Scripts set the others through the replaced methods.
  new MutationObserver(translateChanges).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ['style'],
  });
}
