import { useEffect, useEffectEvent } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { defaultDubbingName } from '@/library/saving/saveToLibrary';
import { useSaveToLibraryDialog } from '@/library/saving/useSaveToLibraryDialog';
import '../events';

/** Asks where in the library a speech is to go, whichever part of the editor wants to keep it. */
export function SaveToLibraryHost() {
  const { open, dialog } = useSaveToLibraryDialog({
    onDone: ({ error }) =>
      error ? toast.error(`保存到资产库失败：${error}`) : toast.success('已保存到资产库'),
  });
  const ask = useEffectEvent(open);
  useEffect(
    () =>
      onWindowEvent('tts-save-to-library', ({ audioUrl, name }) => {
        if (audioUrl) ask({ url: audioUrl, type: 'audio', name: name || defaultDubbingName(new Date()) });
      }),
    [],
  );
  return dialog;
}
