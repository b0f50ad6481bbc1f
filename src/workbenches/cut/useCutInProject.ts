import { useEffect, useEffectEvent, useState } from 'react';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { keepCut, prepareCut } from '@/projects/cut/projectCuts';
import { currentProject } from '@/projects/open/openProject';

const log = createLog('lumaro');
const keepEveryMs = 30_000;

/**
 * Keeps the editor's cut and the project's the same while the workbench is open. True once the editor may load: before,
 * it would find no cut, or an old one.
 */
export function useCutInProject(onClose: () => void): boolean {
  const [isReady, setReady] = useState(false);
  const leave = useEffectEvent(onClose);

  useEffect(() => {
    let isMounted = true;
    prepareCut()
      .catch(error => {
        log.error('剪辑准备失败', error);
        toast.failure('从项目中读取剪辑失败', error);
        return false;
      })
      .then(mayOpen => {
        if (!isMounted) return;
        if (mayOpen) setReady(true);
        else leave();
      });
    return () => {
      isMounted = false;
    };
  }, []);

  useEffect(() => {
    const id = currentProject()?.id;
    if (!isReady || !id) return;
    const timer = setInterval(keepCut, keepEveryMs, id);
    return () => {
      clearInterval(timer);
      void keepCut(id);
    };
  }, [isReady]);
  return isReady;
}
