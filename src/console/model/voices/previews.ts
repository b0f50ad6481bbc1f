/** The addresses of voice samples. */
import { installationAddresses } from '@/common/installation';
import { isRecord } from '@/common/isRecord';
import { trimmedText } from '@/common/texts';
import { cosyVoiceVoices } from '@/models/speech/cosyVoices';
import { qwenTtsVoices } from '@/models/speech/qwenVoices';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import type { VoiceProvider } from './records';
import { getVoiceCatalog } from './voiceCatalog';

/**
 * Sample addresses by voice id.
 */
export type PreviewMap = Readonly<Record<string, string>>;

/**
 * Takes `unknown` because catalogue fields have no known type. The scheme may be in capitals.
 */
const isEncrypted = (address: unknown): address is string =>
  typeof address === 'string' && /^https:\/\//i.test(address);

/** An encrypted address, or one of the installation's own site. */
export function trustedAddress(value: unknown): string | undefined {
  const address = trimmedText(value);
  // The slash ends the host's name, so that a longer host beginning with the same letters isn't
  // taken for the own site.
  const isOwn = address.startsWith(`${installationAddresses().accountSite}/`);
  return isOwn || isEncrypted(address) ? address : undefined;
}

/** The samples that come with an installation. */
const builtInPreviewUrl = (family: 'seed-audio' | 'qwen' | 'cosyvoice', id: string): string =>
  `${installationAddresses().accountSite}/voices/${family}/${encodeURIComponent(id)}.mp3`;

const previewTable = (family: 'qwen' | 'cosyvoice', voices: readonly { id: string }[]): PreviewMap =>
  Object.fromEntries(voices.map(({ id }) => [id, builtInPreviewUrl(family, id)]));

/**
 * Both tables are filled once, when the module loads, so the installation's addresses must be
 * readable by then and a later change doesn't reach them.
 */
const QWEN_PREVIEW_URLS = previewTable('qwen', qwenTtsVoices);
export const COSYVOICE_PREVIEW_URLS = previewTable('cosyvoice', cosyVoiceVoices);

export const getPreviewUrl = (voiceId: string): string | null => COSYVOICE_PREVIEW_URLS[voiceId] ?? null;

/**
 * Gives `undefined` when the catalogue isn't loaded, the voice isn't in it or its address isn't
 * encrypted, so callers can go on to the next source with `??`.
 */
export function getCatalogPreviewUrl(provider: VoiceProvider, voiceId: string): string | undefined {
  const voice = getVoiceCatalog()?.find(one => one.provider === provider && one.voice_id === voiceId);
  return isEncrypted(voice?.preview_url) ? voice.preview_url : undefined;
}

/**
 * Anything but a record gives an empty map. Unusable entries are dropped and not kept as '',
 * because `??` would stop at an empty text and hide the next source.
 */
export function sanitizePreviewMap(value: unknown): PreviewMap {
  const entries = Object.entries(isRecord(value) ? value : {});
  const trimmed = entries.map(([id, address]) => [id, trimmedText(address)]);
  return Object.fromEntries(trimmed.filter(([, address]) => isEncrypted(address)));
}

export const getTtsPreviewOverrides = () => sanitizePreviewMap(getCurrentConfigs()['tts.voicePreviews']);

/**
 * The order differs by provider: seed-audio asks the overrides before the catalogue, qwen asks the
 * catalogue before its built-in table, and neither qwen nor CosyVoice looks at the overrides.
 */
export function resolveVoicePreviewUrl(
  { id, provider }: { id: string; provider: string },
  overrides: PreviewMap = {},
): string | undefined {
  if (provider === 'seed-audio') return overrides[id] ?? getCatalogPreviewUrl(provider, id);
  if (provider === 'qwen') return getCatalogPreviewUrl(provider, id) ?? QWEN_PREVIEW_URLS[id];
  // Every other provider name is looked up as the flash line. The built-in table after it is
  // shared by both lines.
  const line = provider === 'cosyvoice-v3-plus' ? provider : 'cosyvoice-v3-flash';
  return getCatalogPreviewUrl(line, id) ?? getPreviewUrl(id) ?? undefined;
}

/** Every seed-audio voice has a sample. */
export const seedAudioPreviewUrl = (id: string, overrides: PreviewMap): string =>
  resolveVoicePreviewUrl({ id, provider: 'seed-audio' }, overrides) ?? builtInPreviewUrl('seed-audio', id);
