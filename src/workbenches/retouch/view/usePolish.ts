import { useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { toastFailure } from '@/models/errors/waysOut';
import { readExtraPictures } from '../../imageTools/jobs/pictures';
import type { ToolPicture } from '../../imageTools/jobs/records';
import { SCREENSHOT_REQUIRED_MESSAGE } from '../records';
import { polishRetouchPrompt } from '../request/polish';

interface Polished {
  prompt: string;
  textModelId: string | undefined;
  screenshot: ToolPicture | undefined;
  onPromptChange(prompt: string): void;
}

/** Lets a text model write the prompt, and keeps what the user had written. */
export function usePolish({ prompt, textModelId, screenshot, onPromptChange }: Polished) {
  const [polishing, setPolishing] = useState(false);
  const [before, setBefore] = useState<string>();

  async function polish() {
    if (!screenshot) {
      toast.warning(SCREENSHOT_REQUIRED_MESSAGE);
      return;
    }
    setPolishing(true);
    try {
      const unreadable = '画布截图读取失败，请重新截图';
      const [canvasImage = ''] = await readExtraPictures({ pictures: [screenshot], unreadable });
      const polished = await polishRetouchPrompt({ canvasImage, userPrompt: prompt, modelId: textModelId });
      setBefore(prompt);
      onPromptChange(polished);
    } catch (error) {
      toastFailure('润色失败', error);
    } finally {
      setPolishing(false);
    }
  }

  function undoPolish() {
    onPromptChange(before ?? '');
    setBefore(undefined);
  }
  return { polishing, polish, undoPolish: before === undefined ? undefined : undoPolish };
}
