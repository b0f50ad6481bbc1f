import { useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { polishSpeechText } from '../../engines/polish/polishSpeechText';
import { speechErrorText } from '../../failure/describeSpeechFailure';
import { designDocument } from './designVoice';

/** Lets a text model rewrite what the new voice is to say. */
export function usePreviewPolish() {
  const [isPolishing, setPolishing] = useState(false);
  async function start() {
    const text = designDocument.read().previewText;
    setPolishing(true);
    try {
      const previewText = await polishSpeechText({ text, kind: 'preview-text' });
      // Replaces only the text that was sent: the user may have gone on writing.
      if (designDocument.read().previewText === text) {
        designDocument.step('AI 润色', () => designDocument.change({ previewText }));
      } else toast.info('文本已修改，润色结果未写入');
    } catch (error) {
      toast.error(speechErrorText(error, 'polish'));
    } finally {
      setPolishing(false);
    }
  }
  return { isPolishing, start };
}
