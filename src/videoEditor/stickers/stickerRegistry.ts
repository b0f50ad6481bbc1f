import { DefinitionRegistry } from '../model/definitionRegistry';
import { customProvider } from './providers/custom';
import { flagsProvider } from './providers/flags';
import { logosProvider } from './providers/logos';
import { shapesProvider } from './providers/shapes';
import type { StickerProvider } from './records';
import { parseStickerId, readStickerId } from './stickerId';

/** The providers, in the order of their sections in the panel. */
export const stickerProviderRegistry = new DefinitionRegistry<StickerProvider>('sticker provider');

export function registerStickerProviders({
  providersToRegister = [customProvider, logosProvider, flagsProvider, shapesProvider],
}: {
  providersToRegister?: readonly StickerProvider[];
} = {}): void {
  for (const definition of providersToRegister) {
    if (!stickerProviderRegistry.has(definition.id))
      stickerProviderRegistry.register({ key: definition.id, definition });
  }
}

registerStickerProviders();

/** The sticker's provider; none when the text is no sticker id, or names a provider that this editor doesn't have. */
export function findStickerProvider(stickerId: string): StickerProvider | undefined {
  const { providerId = '' } = readStickerId(stickerId) ?? {};
  return stickerProviderRegistry.has(providerId) ? stickerProviderRegistry.get(providerId) : undefined;
}

/** Fails for a malformed id and for an unknown provider. */
export const resolveStickerUrl: StickerProvider['resolveUrl'] = request =>
  stickerProviderRegistry.get(parseStickerId(request.stickerId).providerId).resolveUrl(request);

export async function prepareStickerProvider(stickerId: string): Promise<void> {
  await findStickerProvider(stickerId)?.prepare?.();
}
