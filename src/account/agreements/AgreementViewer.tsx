import { Suspense, useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { latePart } from '@/kit/late/latePart';
import { Modal } from '@/kit/overlays/Modal';
import { Spinner } from '@/kit/status/Loading';
import styles from './agreement.module.css';
import { type AgreementType, legalService } from './legalService';

const AgreementText = latePart(async () => (await import('./AgreementText')).AgreementText);

const agreementTitles: Record<AgreementType, string> = {
  user: '用户协议',
  privacy: '隐私政策',
};

type Loaded = { type: AgreementType; text: string } | { type: AgreementType; error: string };

/** The agreement's text, or why it can't be shown; nothing while it loads. */
function useAgreement(type: AgreementType | undefined): Loaded | undefined {
  const [loaded, setLoaded] = useState<Loaded>();
  useEffect(() => {
    if (!type) return;
    let live = true;
    setLoaded(undefined);
    legalService.getAgreement(type).then(
      text => live && setLoaded({ type, text }),
      error => live && setLoaded({ type, error: errorMessage(error, '加载失败') }),
    );
    return () => {
      live = false;
    };
  }, [type]);
  return loaded?.type === type ? loaded : undefined;
}

export function AgreementViewer({ type, onClose }: { type: AgreementType | undefined; onClose: () => void }) {
  const agreement = useAgreement(type);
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
        {!agreement && spinner}
        {agreement && 'error' in agreement && (
          <p role="alert">{`暂时无法打开，请检查网络后重试（${agreement.error}）`}</p>
        )}
        {agreement && 'text' in agreement && (
          <Suspense fallback={spinner}>
            {agreement.text ? <AgreementText text={agreement.text} /> : <p>暂未配置</p>}
          </Suspense>
        )}
      </div>
    </Modal>
  );
}
