import { chooseDialog } from '@/kit/dialogs/confirmDialog';
import type { ConfirmResult } from '@/kit/dialogs/events';
import { zLayers } from '@/kit/zLayers';

/** "defer" leaves both versions as they are until the project opens again. */
export type ConflictChoice = 'reload' | 'fork' | 'defer';

const choices: Record<ConfirmResult, ConflictChoice> = { confirm: 'reload', alt: 'fork', cancel: 'defer' };

/** Asks what to do with a project that was changed here and on another device. */
export async function askConflictChoice(): Promise<ConflictChoice> {
  const answer = await chooseDialog({
    title: '云端有更新的版本',
    message:
      '这个项目在另一台设备上也改过，两边的改动不能自动合并。\n\n' +
      '加载云端版本：本机版本先备份为一个新项目。\n另存为副本：在副本里继续，原项目保留云端版本。',
    confirmLabel: '加载云端版本',
    altLabel: '另存为副本',
    cancelLabel: '稍后处理',
    danger: false,
    // A project that is being opened covers the page.
    zIndex: zLayers.BLOCKER + 20,
  });
  return choices[answer];
}
