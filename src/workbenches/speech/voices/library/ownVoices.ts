import type { LibraryVoice } from '@/console/model/voices/records';
import type { UsableVoice } from '@/storage/voices/myVoices';

/** Marks the voices that the user made among those of the catalogue. */
export const MY_VOICE_SCENE = '我的音色';

export const myVoiceToCatalogVoice = ({
  id,
  name,
  provider,
  description,
  previewUrl,
}: UsableVoice): LibraryVoice => ({
  id,
  name,
  provider,
  trait: description,
  gender: 'neutral',
  age: '',
  scenes: [MY_VOICE_SCENE],
  languages: [],
  accents: [],
  previewUrl,
});

export const isOwnVoice = ({ scenes }: LibraryVoice): boolean => scenes.includes(MY_VOICE_SCENE);
