/**
 * Answers the page's pictures from other sites. A few lines of a vector picture can keep a page busy for good, whatever
 * its address looks like: the host makes a bitmap of it. The others are passed on as bitmaps, so no page draws one.
 */
const typeOf = response => response.headers.get('Content-Type') ?? '';
const isVector = response => typeOf(response).startsWith('image/svg');

/**
 * The host has drawn the picture or refuses to. It may also fail to reach a site that the page reaches, through a system
 * proxy for one; and the browser edition has no host: its pages' server answers with a page or not at all.
 */
const isDecided = response => response?.status === 415 || /^image\//.test(typeOf(response));

async function draw(response) {
  const drawn = await fetch('/~vector', { method: 'POST', body: await response.blob() });
  return typeOf(drawn) === 'image/png' ? drawn : Response.error();
}

function asBitmap({ body, status, headers }) {
  const type = headers.get('Content-Type') ?? '';
  return new Response(body, {
    status,
    headers: { 'Content-Type': type.startsWith('image/') ? type : 'image/png' },
  });
}

async function answer(request) {
  const open = await fetch(request.url, { credentials: 'omit' }).catch(() => undefined);
  if (open?.ok) return isVector(open) ? draw(open) : asBitmap(open);
  // The site lets nobody look into its answers, or wants to know who asks.
  const passed = await fetch(`/~picture?${request.url}`).catch(() => undefined);
  if (passed && isDecided(passed)) return passed.ok ? passed : Response.error();
  return /\.svg$/i.test(new URL(request.url).pathname) ? Response.error() : fetch(request);
}

addEventListener('install', event => {
  skipWaiting();
  // Everything else goes its way without waiting for this script.
  const others = { condition: { not: { requestDestination: 'image' } }, source: 'network' };
  event.waitUntil(Promise.resolve(event.addRoutes?.(others)).catch(() => {}));
});
addEventListener('activate', event => event.waitUntil(clients.claim()));
addEventListener('fetch', event => {
  const { destination, url } = event.request;
  if (destination !== 'image' || !/^https?:/.test(url) || new URL(url).origin === location.origin) return;
  event.respondWith(answer(event.request));
});
