import { useMemo } from 'react';
import { resolveVoicePreviewUrl } from '@/console/model/voices/previews';
import { useMyVoices } from '../voices/useMyVoices';

const sameName = (id: string) => id;

/** The voice of a page, also as the list that a script shows: that stays the same, or every key would draw all chips anew. */
export function useSpokenVoice(
  id: string,
  provider: string,
  voices: readonly { id: string; name: string }[],
  nameUnknown = sameName,
) {
  const mine = useMyVoices();
  const nameOf = (voiceId: string) =>
    [...voices, ...mine].find(voice => voice.id === voiceId)?.name ?? nameUnknown(voiceId);
  const name = id && nameOf(id);
  const previewUrl =
    mine.find(voice => voice.id === id)?.previewUrl ?? resolveVoicePreviewUrl({ id, provider });
  const picked = useMemo(() => (id ? [{ id, name, previewUrl }] : []), [id, name, previewUrl]);
  return { nameOf, picked, spoken: picked[0] };
}
