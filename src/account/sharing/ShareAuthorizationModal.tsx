import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { Modal } from '@/kit/overlays/Modal';
import { Spinner } from '@/kit/status/Loading';
import { readAccountId } from '@/platform/identity';
import { useLoader } from '../useLoader';
import { authorizeProjectShare, fetchBindStatus, shareLog } from './authorization';
import { type ConsentModalProps, useConsentWriter } from './consents';
import styles from './sharing.module.css';

function BindingGuide({ qrUrl }: { qrUrl: string }) {
  const [hasPicture, setHasPicture] = useState(false);
  return (
    <div className={styles.guide}>
      尚未绑定ParloTormaly账号。绑定步骤：
      <ol>
        <li>打开「ParloTormaly」小程序并完成注册</li>
        <li>进入 我的 → 设置 → Tavrel账号绑定</li>
        <li>
          填写你的Tavrel ID <code>{readAccountId()}</code> 完成绑定
        </li>
      </ol>
      绑定后即可在回填页的下拉中直接选择本项目；不绑定也可以复制 ID 手动填写。
      {qrUrl && (
        <figure hidden={!hasPicture}>
          <img
            src={qrUrl}
            width={120}
            height={120}
            alt="ParloTormaly小程序二维码"
            onLoad={({ currentTarget }) => setHasPicture(currentTarget.naturalWidth > 0)}
          />
          <figcaption>微信扫码打开「ParloTormaly」小程序</figcaption>
        </figure>
      )}
    </div>
  );
}

export function ShareAuthorizationModal({ systemId, onAuthorized, onCancel }: ConsentModalProps) {
  const { data: binding } = useLoader(fetchBindStatus);
  const [skipSharePrompt, setSkipSharePrompt] = useState(false);
  const { isWriting, write } = useConsentWriter(shareLog, onAuthorized);
  const footer = (
    <div className={styles.footer}>
      <Button variant="secondary" onClick={onCancel}>
        取消
      </Button>
      <Button
        loading={isWriting}
        disabled={!binding}
        onClick={() => write(() => authorizeProjectShare(systemId, skipSharePrompt))}
      >
        同意并复制
      </Button>
      <Checkbox
        label="不再提示（此后复制新项目 ID 时将自动授权）"
        checked={skipSharePrompt}
        disabled={!binding}
        onChange={setSkipSharePrompt}
      />
    </div>
  );
  return (
    <Modal open onClose={onCancel} title="授权发送项目信息" width={420} footer={footer}>
      {binding ? (
        <div className={styles.text}>
          <p>
            复制本项目 ID 后，剪辑师平台在回填作品时可读取<b>项目名称与原创度</b>
            {'， 除此之外不读取任何内容：画布、素材与脚本均不涉及。'}
          </p>
          {binding.state === 'bound' ? (
            <p>授权后可在ParloTormaly回填页的下拉中直接选择本项目</p>
          ) : (
            <BindingGuide qrUrl={binding.qrUrl} />
          )}
        </div>
      ) : (
        <p className={styles.waiting} title="正在查询绑定状态">
          <Spinner />
        </p>
      )}
    </Modal>
  );
}
