import { Suspense, useCallback, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { latePart } from '@/kit/late/latePart';
import { Modal } from '@/kit/overlays/Modal';
import { Spinner } from '@/kit/status/Loading';
import { useLoader } from '../useLoader';
import styles from './agreement.module.css';
import { type AgreementType, legalService } from './legalService';

const AgreementText = latePart(async () => (await import('./AgreementText')).AgreementText);

const agreementTitles: Record<AgreementType, string> = {
  user: '用户协议',
  privacy: '隐私政策',
};

export function AgreementViewer({ type, onClose }: { type: AgreementType | undefined; onClose: () => void }) {
  const load = useCallback(async () => type && { type, text: await legalService.getAgreement(type) }, [type]);
  const { data, error } = useLoader(load);
  const agreement = data?.type === type ? data : undefined;
  // The panel keeps its title while it fades out.
  const [shownType, setShownType] = useState<AgreementType>('user');
  if (type && type !== shownType) setShownType(type);

  const spinner = (
    <div className={styles.loading}>
      <Spinner size={24} />
    </div>
  );
  return (
    <Modal
      open={type !== undefined}
      onClose={onClose}
      title={agreementTitles[shownType]}
      width={560}
      scrimClosable
      footer={<Button onClick={onClose}>我已阅读</Button>}
    >
      <div className={styles.text}>
        {error !== undefined && (
          <p role="alert">{`暂时无法打开，请检查网络后重试（${errorMessage(error, '加载失败')}）`}</p>
        )}
        {!agreement && error === undefined && spinner}
        {agreement && (
          <Suspense fallback={spinner}>
            {agreement.text ? <AgreementText text={agreement.text} /> : <p>暂未配置</p>}
          </Suspense>
        )}
      </div>
    </Modal>
  );
}
