/*
 * Checks that the console tools appear on the global object only when the installation names a
 * sandbox page. The refusal has to be tested first, since offering the tools again never takes
 * them away.
 */
import { startGateways } from '@tests/builders/gateways';
import { expect, it, vi } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { apiService } from '@/models/apiService/apiService';
import { offerDeveloperTools } from './developer';

startGateways();

it('developers reach the models by hand only where nothing costs money', async () => {
  vi.stubGlobal('TavrelInstallation', { ...installationAddresses(), sandboxPage: undefined });
  offerDeveloperTools();
  expect(globalThis.TavrelDeveloper).toBeUndefined();
  vi.unstubAllGlobals();
  offerDeveloperTools();
  expect(await globalThis.TavrelDeveloper?.models()).toMatchObject(apiService);
});
