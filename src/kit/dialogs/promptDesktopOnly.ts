/*
 * Branches on the host: on desktop it shows a warning toast and resolves at once, elsewhere it
 * waits until the dialog is answered.
 */
import { installationAddresses } from '@/common/installation';
import { platformHost } from '@/platform/platformHost';
import { confirmDialog } from './confirmDialog';
import { toast } from './toast';

/** Tells that this edition lacks a feature, and where to get one that has it. */
export async function promptDesktopOnly(
  feature: string,
  { hint = '', zIndex }: { hint?: string; zIndex?: number } = {},
): Promise<void> {
  // `hint` and `zIndex` have no effect here; only the dialog uses them.
  if (platformHost.kind === 'desktop') return toast.warning(`当前版本不支持「${feature}」，请升级到最新版本`);
  const wantsIt = await confirmDialog({
    title: '请使用桌面版',
    message: `网页版暂不支持「${feature}」，下载Tavrel桌面版后即可使用。${hint}`,
    confirmLabel: '去下载桌面版',
    cancelLabel: '知道了',
    danger: false,
    zIndex,
  });
  // A failure to open the page rejects to the caller.
  if (wantsIt) await platformHost.shell.openExternal(`${installationAddresses().accountSite}/download`);
}
