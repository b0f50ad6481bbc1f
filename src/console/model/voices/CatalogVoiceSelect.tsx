/*
 * Turns the MiniMax voices into picker options and hands them to `VoicePicker`, with a lookup for
 * their samples. The list and the lookup both follow the catalogue: when it changes,
 * `useMiniMaxVoices` gives a new array, and that array renews the lookup.
 */
import { useMemo } from 'react';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { miniMaxGroupOrder } from './builtInVoices';
import { sanitizePreviewMap } from './previews';
import { getMiniMaxVoices, miniMaxNameOf, normalizeGender } from './providerVoices';
import type { MiniMaxVoice } from './records';
import { useVoiceCatalog } from './useVoicePreview';
import { VoicePicker, type VoicePickerProps } from './VoicePicker';
import { GENDER_LABELS, otherGroup, type VoiceOption } from './voiceOptions';

export function useMiniMaxVoices(): MiniMaxVoice[] {
  const catalog = useVoiceCatalog();
  return useMemo(() => getMiniMaxVoices(catalog), [catalog]);
}

const optionOf = ({ id, name, langLabel, gender, age, trait, avatar }: MiniMaxVoice): VoiceOption => ({
  value: id,
  label: name,
  group: langLabel,
  hint: [gender && GENDER_LABELS[normalizeGender(gender)], age].filter(Boolean).join('·'),
  desc: trait,
  avatar,
});

/** The MiniMax voices of the catalogue. */
export function CatalogVoiceSelect(props: Omit<VoicePickerProps, 'options' | 'urlOf' | 'groupOrder'>) {
  const { value } = props;
  const voices = useMiniMaxVoices();
  const urlOf = useMemo(() => {
    // An address from the settings wins over the voice's own, and entries that
    // `sanitizePreviewMap` drops fall through to the catalogue's address.
    const overrides = sanitizePreviewMap(getCurrentConfigs()['koubo.voicePreviews']);
    const own = new Map(voices.map(({ id, previewUrl }) => [id, previewUrl]));
    return (id: string) => overrides[id] ?? own.get(id);
  }, [voices]);
  const options = voices.map(optionOf);
  // A chosen id that the list lacks gets an option of its own, or the closed field would show the
  // bare id without a preview button.
  if (value && !voices.some(({ id }) => id === value))
    options.push({ value, label: miniMaxNameOf(value), group: otherGroup });
  return <VoicePicker {...props} options={options} urlOf={urlOf} groupOrder={miniMaxGroupOrder} />;
}
