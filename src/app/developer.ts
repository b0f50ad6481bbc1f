/*
 * Gathers stores, commands and services of the running page into one object and puts it on the
 * global scope when the installation has a sandbox page. Models, generation, prices and outside
 * names are imported when they are called for, so these answer promises; the rest is imported with
 * this module and answers at once.
 */
import { useApiConfigStore } from '@/account/apiConfig';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { installationAddresses } from '@/common/installation';
import { openSeams } from '@/common/seams';
import { unheardEvents } from '@/common/windowEvents';
import { setTheme } from '@/kit/theme/themeStore';

async function models() {
  const [{ apiService }, { streamTextCompletion }] = await Promise.all([
    import('@/models/apiService/apiService'),
    import('@/models/text/streamTextCompletion'),
  ]);
  // The added function stands after the spread, so it would win over a member of the same name.
  return { ...apiService, streamTextCompletion };
}

async function generation() {
  const [{ handleRun }, { groupRunStore }, { runCanvasCommand }] = await Promise.all([
    import('@/generation/launch/handleRun'),
    import('@/generation/groupRun/groupRunStore'),
    import('@/generation/commands/dispatcher'),
  ]);
  return { handleRun, groupRunStore, runCanvasCommand };
}

const outsideNames = () => import('./outsideNames');

/** What the gateway asks for a run, by the console's own builders. */
async function prices() {
  const [{ buildConsoleQuoteRequest }, { buildConsoleAudioQuoteRequest }, { requestPriceQuote }] =
    await Promise.all([
      import('@/generation/prices/quotes/buildQuoteItem'),
      import('@/generation/prices/quotes/speechQuote'),
      import('@/generation/prices/quotes/requestPriceQuote'),
    ]);
  return { buildConsoleQuoteRequest, buildConsoleAudioQuoteRequest, requestPriceQuote };
}

const tools = {
  apiConfig: useApiConfigStore.getState,
  models,
  generation,
  prices,
  outsideNames,
  document: openDocument,
  // A function, because a plain value would keep what held when this module was loaded.
  canUndo: () => undoRouter.availability.canUndo,
  openSeams,
  unheardEvents,
  setTheme,
};

declare global {
  /** For developers, in the console of a page that runs on practice services: nothing that it asks for costs money. */
  var TavrelDeveloper: typeof tools | undefined;
}

export function offerDeveloperTools(): void {
  // Without a sandbox page nothing is assigned, and the global stays undefined as its type allows.
  if (installationAddresses().sandboxPage) globalThis.TavrelDeveloper = tools;
}
