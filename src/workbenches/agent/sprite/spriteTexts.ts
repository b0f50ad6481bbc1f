import { useSyncExternalStore } from 'react';
import {
  isQelCanvasRemoteEnabled,
  isQelCanvasUserAllowed,
  subscribeQelCanvasAllowed,
} from '@/generation/commands/canvasPermission';
import { subscribeConfigs } from '@/platform/features/currentConfigs';

/** What the fox says of itself: whether the agent may only look at the canvas, or also generate on it. */
export function useSpriteTexts(isDocked: boolean): { title: string; 'aria-label': string } {
  const isOffered = useSyncExternalStore(subscribeConfigs, isQelCanvasRemoteEnabled);
  const isAllowed = useSyncExternalStore(subscribeQelCanvasAllowed, isQelCanvasUserAllowed);
  if (isDocked) return { title: 'TavrelAgent：点一下展开', 'aria-label': '展开TavrelAgent' };
  return isOffered && isAllowed
    ? {
        title: 'TavrelAgent：可以看画布、生成图片和视频，可拖动',
        'aria-label': '打开TavrelAgent（可操作画布）',
      }
    : { title: 'TavrelAgent：可以看画布，可拖动', 'aria-label': '打开TavrelAgent（可查看画布）' };
}
