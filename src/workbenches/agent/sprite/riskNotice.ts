import { useAuthState } from '@/account/authState';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';

const riskNotice = [
  'TavrelAgent 能看到当前画布上的全部内容，包括提示词、图片、视频和声音，并会把需要的部分发送给所选的模型。',
  'TavrelAgent 的每次回答都会扣费。它还能在画布上生成图片和视频，同样会扣费，并且不会逐次询问。',
  'TavrelAgent 可能出错。重要的内容请先备份，生成的结果请检查后再使用。',
  '你可以随时停止 TavrelAgent，或在它的设置里关闭对画布的操作。',
];

/** Who has agreed while the settings store was full. */
let agreedUnstored: number | undefined;

const currentAccount = () => useAuthState.getState().currentUser?.apiId;

function isRiskAccepted(): boolean {
  if (readSetting(settingsKeys.agentRiskAccepted) === 'true') return true;
  return agreedUnstored !== undefined && agreedUnstored === currentAccount();
}

/** Tells the user, once until the next logout, what the agent sees and spends. False when that is refused. */
export async function acceptAgentRisk(): Promise<'ok' | 'risk-confirmed' | false> {
  if (isRiskAccepted()) return 'ok';
  const isAgreed = await confirmDialog({
    title: '风险须知',
    message: riskNotice.map((line, index) => `${index + 1}. ${line}`).join('\n'),
    confirmLabel: '我已知悉，继续',
    cancelLabel: '取消',
    danger: false,
  });
  if (!isAgreed) return false;
  if (!writeSetting(settingsKeys.agentRiskAccepted, 'true')) agreedUnstored = currentAccount();
  return 'risk-confirmed';
}
