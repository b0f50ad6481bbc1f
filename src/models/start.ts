import { installationAddresses } from '@/common/installation';
import type { ApiService } from './apiService/apiService';

declare global {
  /** For developers, in the console of a page that runs on practice services: nothing that it asks for costs money. */
  var TavrelDeveloper: { models(): Promise<ApiService> } | undefined;
}

/** Opens the road to the models. To be called once, when the page starts. */
export function startModels(): void {
  if (!installationAddresses().sandboxPage) return;
  globalThis.TavrelDeveloper = {
    models: async () => (await import('./apiService/apiService')).apiService,
  };
}
