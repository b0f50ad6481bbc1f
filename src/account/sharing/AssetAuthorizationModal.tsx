import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { Modal } from '@/kit/overlays/Modal';
import { Spinner } from '@/kit/status/Loading';
import { useLoader } from '../useLoader';
import { assetsLog, authorizeProjectAssets, fetchAssetsAgreement } from './authorization';
import { type ConsentModalProps, useConsentWriter } from './consents';
import styles from './sharing.module.css';

export function AssetAuthorizationModal({ systemId, onAuthorized, onCancel }: ConsentModalProps) {
  const { data: agreement, loading, reload } = useLoader(fetchAssetsAgreement);
  const hasLoaded = agreement !== undefined;
  const [isReading, setReading] = useState(false);
  const [agrees, setAgrees] = useState(false);
  const { isWriting, write } = useConsentWriter(assetsLog, onAuthorized);

  function agreeAndReturn() {
    setAgrees(true);
    setReading(false);
  }
  if (isReading) {
    const footer =
      hasLoaded || loading ? (
        <Button disabled={loading} onClick={agreeAndReturn}>
          同意并勾选
        </Button>
      ) : (
        <Button onClick={reload}>重试</Button>
      );
    return (
      <Modal open onClose={() => setReading(false)} title="全素材授权协议" width={420} footer={footer}>
        {loading ? (
          <p className={styles.waiting} title="协议正文加载中">
            <Spinner />
          </p>
        ) : (
          <div className={styles.agreement}>
            {hasLoaded ? agreement || '协议内容尚未配置。' : '协议正文加载失败，暂时无法授权。'}
          </div>
        )}
      </Modal>
    );
  }

  const footer = (
    <>
      <Button variant="secondary" onClick={onCancel}>
        取消
      </Button>
      <Button
        loading={isWriting}
        disabled={!agrees}
        onClick={() => write(() => authorizeProjectAssets(systemId))}
      >
        同意授权
      </Button>
    </>
  );
  return (
    <Modal open onClose={onCancel} title="授权调取项目素材" width={420} footer={footer}>
      <div className={styles.text}>
        <p>
          同意后，Tavrel可读取<b>本项目</b>
          {'的节点内容与素材， 用于项目交易、平台赛事、接单回填等功能的内容预览。'}
        </p>
        <p>授权范围仅限本项目，其他项目不受影响。</p>
        <p>
          同意后，剪辑师平台在回填作品时可凭本项目 ID 读取<b>项目名称与原创度</b>
          {'， 与是否点过「授权发送」无关；除此之外不读取任何内容：画布、素材与脚本均不涉及。'}
        </p>
        <b>注意：授权后无法取消。</b>
        <div className={styles.agree}>
          <Checkbox label="我已阅读并同意" disabled={!hasLoaded} checked={agrees} onChange={setAgrees} />
          <button type="button" onClick={() => setReading(true)}>
            《全素材授权协议》
          </button>
        </div>
      </div>
    </Modal>
  );
}
