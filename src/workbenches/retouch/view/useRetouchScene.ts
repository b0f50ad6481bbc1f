import { type RefObject, useEffect, useState } from 'react';
import { createLog } from '@/common/log';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { type KeptScene, openScene, type RetouchScene, type StoredMarks } from '../scene/openScene';

const log = createLog('RetouchCanvas');

interface SceneRequest {
  imageUrl: string;
  isBoard: boolean;
  kept: KeptScene | undefined;
  marks: StoredMarks | undefined;
  onMarks(marks: StoredMarks | undefined): void;
  /** Called with the canvas when the panel closes. */
  onKeep(scene: KeptScene): void;
}

/** Opens the panel's canvas, and closes it with the panel. */
export function useRetouchScene(stage: RefObject<HTMLElement | null>, { onKeep, ...options }: SceneRequest) {
  const [opened, setOpened] = useState<{ scene?: RetouchScene; hasFailed?: boolean }>({});
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it opens once, with what the panel opened with.
  useEffect(() => {
    if (!stage.current) return;
    let isMounted = true;
    let isShown = false;
    const opening = openScene({ stage: stage.current, ...options });
    opening.then(
      scene => {
        isShown = isMounted;
        if (isMounted) setOpened({ scene });
      },
      error => {
        log.error('画布打开失败：', error);
        if (isMounted) setOpened({ hasFailed: true });
      },
    );
    return () => {
      isMounted = false;
      opening.then(
        scene => {
          const closed = scene.close();
          // One that opened behind the closed panel has laid out its photo for a stage without a size.
          const lasting = isShown ? closed : options.kept;
          if (lasting) onKeep(lasting);
          else closed.pool.release();
        },
        () => {},
      );
    };
  }, [attempt]);

  const { scene } = opened;
  useEffect(() => {
    if (!scene) return;
    // Ends a text that is being written, so that it is stored with the marks.
    const save = async () => scene.endWriting();
    return addLeaveGuard({ save, leave: () => save().then(() => true) });
  }, [scene]);

  return {
    ...opened,
    retry() {
      setOpened({});
      setAttempt(attempt + 1);
    },
  };
}
