import { installationAddresses } from '@/common/installation';

declare global {
  /** For developers, in the console of a page that runs on practice services: nothing that it asks for costs money. */
  var TavrelDeveloper: { models: typeof openModels } | undefined;
}

async function openModels() {
  const [{ apiService }, { streamTextCompletion }] = await Promise.all([
    import('./apiService/apiService'),
    import('./text/streamTextCompletion'),
  ]);
  return { ...apiService, streamTextCompletion };
}

/** Opens the road to the models. To be called once, when the page starts. */
export function startModels(): void {
  if (!installationAddresses().sandboxPage) return;
  globalThis.TavrelDeveloper = { models: openModels };
}
