import { useEffect } from 'react';
import { platformHost } from '@/platform/platformHost';
import { indexMirror } from './lists/indexMirror';
import { projectMirror } from './services';

/** Writes what waits for its turn, so that nothing is lost with the window. */
export async function flushProjects(): Promise<void> {
  await Promise.all([projectMirror.flushProjectMirrorNow(), indexMirror.flushProjectsIndexNow()]);
}

function flushWhenLeaving(): () => void {
  const flush = () => void flushProjects();
  function beforeUnload(event: BeforeUnloadEvent) {
    if (platformHost.kind === 'web' && indexMirror.hasPendingWrite()) event.preventDefault();
    flush();
  }
  window.addEventListener('blur', flush);
  window.addEventListener('beforeunload', beforeUnload);
  return () => {
    window.removeEventListener('blur', flush);
    window.removeEventListener('beforeunload', beforeUnload);
    flush();
  };
}

/** For the page's root: the copies of projects outside the page are written when the user turns away from it. */
export function useFlushOnBlur(): void {
  useEffect(flushWhenLeaving, []);
}
