import { onWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';

/** Gives the user the address of a link that the system can't open. Answers how to stop. */
export const offerUnopenedLinks = () =>
  onWindowEvent('orvex_link_not_opened', async ({ address }) => {
    const wantsCopy = await confirmDialog({
      title: '无法打开浏览器',
      message: `请复制地址，粘贴到浏览器中打开：\n${address}`,
      confirmLabel: '复制地址',
      cancelLabel: '关闭',
      danger: false,
    });
    if (wantsCopy) await copyWithToast(address, '地址已复制');
  });
