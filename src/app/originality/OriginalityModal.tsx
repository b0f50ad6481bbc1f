/*
 * Draws the project window from one computed view: the ledger and the nodes of the open document
 * go through buildOriginalityView, and the sections only lay out its numbers. Share, Sources and
 * Kinds are given the whole view and pick what they need, while the warnings appear only when the
 * view calls for them. The project ID and the asset authorization come from the caller and have no
 * part in the count.
 */
import { Copy, ShieldCheck, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useOpenDocument } from '@/canvas/model/hooks';
import { type OriginalityGroup, originalityGroupLabels } from '@/canvas/model/originality/records';
import { currentApiId } from '@/canvas/model/originality/report';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Modal } from '@/kit/overlays/Modal';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { AssetsAuthorization } from '../titleBar/TitleBar';
import styles from './originality.module.css';
import { buildOriginalityView, type OriginalityView } from './view';

interface OriginalityModalProps {
  projectName: string;
  /**
   * Without it the whole block at the foot is left out, the asset authorization included.
   */
  systemId?: string;
  assetsAuth: AssetsAuthorization;
  onCopySystemId(): void;
  onClose(): void;
}

/** How much of the open project was made in the studio, and how that is counted. */
export function OriginalityModal({ projectName, onClose, ...project }: OriginalityModalProps) {
  usePanelTracking('account.originality');
  // The nodes let the view tell media still on the canvas from deleted ones; the account's ID
  // decides whether the owner hint appears.
  const view = buildOriginalityView(useOpenDocument('originality'), currentApiId(), useOpenDocument('nodes'));
  // The operator is || and not ??, so that an empty name gets the placeholder.
  const name = projectName || '未命名项目';
  return (
    <Modal open scrimClosable title="项目信息" width={440} onClose={onClose}>
      <p className={styles.project} title={name}>
        {name}
      </p>
      <Share {...view} />
      <Sources {...view} />
      <Kinds {...view} />
      {view.ownerHint && <Warning>{view.ownerHint}</Warning>}
      {view.backfilled && <Warning>含存量回填基线，非精确值</Warning>}
      <Rules derived={view.derived} />
      {project.systemId && <ProjectId {...project} systemId={project.systemId} />}
    </Modal>
  );
}

/**
 * The dot has no text of its own, so the places that use it name the group beside it.
 */
const Dot = ({ group }: { group: OriginalityGroup }) => <i className={styles.dot} data-group={group} />;

/**
 * Without data the figures give way to a sentence on how counting starts, so no share of nothing
 * is shown. The bar takes its width from pctBp, which is in hundredths of a percent: 6667 becomes
 * 66.67%.
 */
function Share({ hasData, total, liveCounted, deletedCount = 0, ...view }: OriginalityView) {
  // The view sets liveCounted and deletedCount together or not at all, so liveCounted is known
  // wherever the longer text is chosen. With 1 live and 2 deleted it reads 当前画布 1 件 · 累计 3 件; with
  // nothing deleted, or the nodes unknown, only the total is told.
  const totalText =
    deletedCount > 0 ? `当前画布 ${liveCounted} 件 · 累计 ${total} 件` : `累计 ${total} 件素材`;
  return (
    <section className={styles.share} aria-label="原创度">
      <header>
        <h3>原创度</h3>
        {hasData && <span title="件数按素材去重：同一张图在画布上复制多份算 1 件">{totalText}</span>}
      </header>
      {hasData ? (
        <>
          <strong>{view.pctText}</strong>
          <div className={styles.bar}>
            <i style={{ width: `${view.pctBp / 100}%` }} />
          </div>
          <footer>
            <span>
              <Dot group="generated" />
              内部生成 {view.generated}
            </span>
            <span>
              <Dot group="external" />
              外部导入 {view.external}
            </span>
          </footer>
          {deletedCount > 0 && <p>已从画布删除 {deletedCount} 件，仍计入累计 · 删除不会提高原创度</p>}
        </>
      ) : (
        <p>画布上还没有可统计的素材，生成或导入后自动开始计分</p>
      )}
    </section>
  );
}

/**
 * The rows arrive merged and sorted from the view. Derived ones are listed with their count but
 * marked 不计入, as they enter neither side of the share.
 */
function Sources({ bySource }: OriginalityView) {
  if (bySource.length === 0) return null;
  return (
    <section className={styles.block} aria-label="按来源">
      <h3>按来源</h3>
      <ul>
        {bySource.map(({ key, group, label, count }) => (
          <li key={key}>
            <Dot group={group} />
            <span className={styles.unseen}>{originalityGroupLabels[group]}</span>
            {label}
            {group === 'derived' && <small>不计入</small>}
            <b>{count}</b>
          </li>
        ))}
      </ul>
    </section>
  );
}

function Kinds({ byKind }: OriginalityView) {
  // The view has a row for each kind, zeros included, and those are dropped here. A kind with
  // nothing but local edits is zero in both columns and goes too.
  const shown = byKind.filter(({ generated, external }) => generated + external > 0);
  if (shown.length === 0) return null;
  return (
    <section className={styles.block} aria-label="按类型">
      <h3>按类型</h3>
      <ul>
        {shown.map(({ kind, label, generated, external }) => (
          <li key={kind}>
            {label}
            <b>
              {generated > 0 && <span>生成 {generated}</span>}
              {external > 0 && <span>导入 {external}</span>}
            </b>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * The icon is hidden from screen readers, so the text has to carry the whole warning.
 */
const Warning = ({ children }: { children: ReactNode }) => (
  <p className={styles.warning}>
    <TriangleAlert size={14} aria-hidden />
    {children}
  </p>
);

/**
 * The number of derived media is added only when there are some: 3 adds ，当前 3 项 to the rule on
 * local edits, and 0 adds nothing. The details element opens and closes by itself, so no state is
 * kept.
 */
function Rules({ derived }: { derived: number }) {
  return (
    <details className={styles.rules}>
      <summary>计分规则</summary>
      <ul>
        <li>生成失败的节点分子分母都不进；失败后重试成功的那一次照常计入。</li>
        <li>
          本地编辑派生（旋转 / 标注 / 裁剪 / 截帧 / 拼图）分子分母都不进
          {derived > 0 && `，当前 ${derived} 项`}。
        </li>
        <li>从创作广场取用的作品计入外部导入，不算内部生成。</li>
        <li>统计只增不减：从画布删掉的素材仍计入累计，删除不会提高原创度。</li>
      </ul>
    </details>
  );
}

/**
 * systemId is required here though optional in the modal. The modal checks it and passes it again
 * after the spread, because the check narrows only that property and not the type of the spread
 * object.
 */
type ProjectIdProps = Pick<OriginalityModalProps, 'assetsAuth' | 'onCopySystemId'> & { systemId: string };

function ProjectId({ systemId, assetsAuth, onCopySystemId }: ProjectIdProps) {
  // The row is absent unless available is set. The authorized state shows a mark in place of the
  // button. Only unauthorized gives a button that can be pressed; unknown reads 查询中…, and any
  // further state would keep 去授权 but disabled.
  const { available, state, requestAuthorize } = assetsAuth;
  return (
    <dl className={styles.ids}>
      <div className="cx-row">
        <dt>项目 ID</dt>
        <dd className="cx-row">
          <code translate="no">{systemId}</code>
          <IconButton size="sm" label="复制项目 ID" title="复制项目 ID" onClick={onCopySystemId}>
            <Copy size={13} />
          </IconButton>
        </dd>
      </div>
      {available && (
        <div className="cx-row">
          <dt>素材授权</dt>
          <dd className="cx-row">
            {state === 'authorized' ? (
              <span className={styles.authorized}>
                <ShieldCheck size={13} aria-hidden />
                已授权
              </span>
            ) : (
              <Button
                size="sm"
                variant="secondary"
                disabled={state !== 'unauthorized'}
                onClick={requestAuthorize}
              >
                {state === 'unknown' ? '查询中…' : '去授权'}
              </Button>
            )}
          </dd>
        </div>
      )}
    </dl>
  );
}
