import { useEffect, useEffectEvent, useState } from 'react';
import { wait } from '@/common/async';
import type { AccountVerification } from '@/common/bridge/accountApi';
import { accountInspectService } from './accountInspectService';

const expired = '二维码已过期，请刷新后重试';

/** A code to scan, until it is confirmed or ends with a failure. Another code needs another mount. */
export function useWeChatVerification(onVerified: (verification: AccountVerification) => void) {
  const [scan, setScan] = useState<{ qrUrl?: string; failure?: string }>({});
  const verified = useEffectEvent(onVerified);
  useEffect(() => {
    let isWanted = true;
    async function follow() {
      const created = await accountInspectService.wechatCreate();
      if (!isWanted) return;
      if (!created.success) return setScan({ failure: created.message || expired });
      setScan({ qrUrl: created.qrUrl });
      for (await wait(2000); isWanted; await wait(2000)) {
        const answer = await accountInspectService.wechatPoll(created.scene);
        if (!isWanted || !answer.success) continue;
        if (answer.status === 'confirmed' && answer.data) return verified(answer.data);
        if (answer.status === 'expired') return setScan({ failure: expired });
        if (answer.status === 'confirmed' || answer.status === 'failed') {
          return setScan({ failure: answer.message || '查询失败，请稍后重试' });
        }
      }
    }
    void follow();
    return () => {
      isWanted = false;
    };
  }, []);
  return scan;
}
