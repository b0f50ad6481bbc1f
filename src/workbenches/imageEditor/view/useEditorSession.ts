import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { onCanvasInstalled } from '@/canvas/model/openHistory';
import { createLog } from '@/common/log';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { type EditorSession, openEditorSession } from '../editorSession';
import { openImageDraft } from '../imageDraft';

const log = createLog('ImageEditor');

interface Elements {
  stage: RefObject<HTMLElement | null>;
  sheet: RefObject<HTMLElement | null>;
}

/** Opens the picture in an editor session, which ends with the component. */
export function useEditorSession({ stage, sheet }: Elements, nodeId: string | undefined, imageUrl: string) {
  const [attempt, setAttempt] = useState(0);
  const [opened, setOpened] = useState<{ session?: EditorSession; hasFailed?: boolean }>({});

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt opens it anew.
  useEffect(() => {
    let isMounted = true;
    setOpened({});
    async function open() {
      const picture = await readAddressBlob(imageUrl, 'image/png');
      if (!isMounted || !stage.current || !sheet.current) return undefined;
      const draft = openImageDraft(nodeId, imageUrl);
      return openEditorSession({ stage: stage.current, sheet: sheet.current, picture, ...draft });
    }
    const opening = open();
    opening.then(
      session => isMounted && setOpened({ session }),
      error => {
        log.error('图片打开失败:', error);
        if (isMounted) setOpened({ hasFailed: true });
      },
    );
    return () => {
      isMounted = false;
      opening.then(
        session => session?.dispose(),
        () => {},
      );
    };
  }, [attempt, nodeId, imageUrl, stage, sheet]);

  const retry = () => setAttempt(attempt + 1);
  /** Opens the picture again when the project was loaded anew, which may bring another drawing. */
  const takeAnew = useEffectEvent(() => nodeId && !opened.session?.holdsUnkeptWork() && retry());
  useEffect(() => onCanvasInstalled(() => takeAnew()), []);

  return { ...opened, retry };
}
