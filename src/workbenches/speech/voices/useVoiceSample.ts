import { type PreviewSource, useVoicePreview } from '@/console/model/voices/useVoicePreview';
import { toast } from '@/kit/dialogs/toast';
import { speechErrorText } from '../failure/describeSpeechFailure';

/** The browser's own message about a sound that it can't play helps nobody. */
const reportSilence = () => void toast.error(speechErrorText('', 'preview'));

/** Plays one voice's sample at a time, and says when there is nothing to hear. */
export const useVoiceSample = (urlOf: PreviewSource, enabled?: boolean) =>
  useVoicePreview(urlOf, enabled, reportSilence);
