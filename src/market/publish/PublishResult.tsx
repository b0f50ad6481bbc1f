/*
 * Tells the user how the plaza answered a submission and where to follow it. The review status
 * picks the heading, the icon and the main text, which also depends on the kind and on whether an
 * earlier record was replaced. Hints about audio works and refused tags are added below when they
 * apply.
 */
import { CircleCheck, CircleX } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import type { RecipeChain } from '../chain/records';
import type { CreatedWork } from '../requests/publish';
import styles from './publish.module.css';
import { resolveUploadMode, rootOf, type SubmissionKind } from './submission';

interface PublishResultProps {
  work: CreatedWork;
  kind: SubmissionKind;
  chain: RecipeChain;
  onClose(): void;
}

const place = <b>「账户与权益 › 我的作品」</b>;

const headings = { approved: '已通过审核', rejected: '未通过审核', pending: '已提交，等待审核' };

/**
 * The status is tested before resubmitted, so a work that is approved at once reads as approved
 * even if it replaced a record. A missing status falls through to the texts for a pending review,
 * matching the default in the component.
 */
function outcomeOf({ review_status: status, resubmitted }: CreatedWork, kind: SubmissionKind): ReactNode {
  if (status === 'approved') {
    return kind === 'sale' ? (
      <>作品已通过审核，可在{place}查看当前状态。</>
    ) : (
      '作品已通过审核并上架免费板块。'
    );
  }
  if (status === 'rejected') return <>可在{place}查看驳回原因，修改后在原记录上重新提交。</>;
  if (resubmitted) {
    return (
      <>
        本次已<b>在原记录上重新提交</b>（保留首发时间），未新建第二条。可在{place}追踪审核进度。
      </>
    );
  }
  return (
    <>
      {kind === 'sale' ? '上传' : '分享'}已进入审核队列，可在{place}追踪审核进度。审核通过后由你发布。
    </>
  );
}

/** Shows how the plaza has answered a submission. */
export function PublishResult({ work, kind, chain, onClose }: PublishResultProps) {
  const { review_status: status = 'pending', resubmitted, rejected_tag_names: refused = [] } = work;
  // A chain without its root resolves to the mode 'prompt', so the audio hint simply stays away.
  const isSharedSound =
    kind === 'share' && status !== 'rejected' && resolveUploadMode(rootOf(chain)?.data) === 'audio';
  return (
    <Modal open width={460} onClose={onClose}>
      <div className={styles.result} data-status={status}>
        {status === 'rejected' ? <CircleX /> : <CircleCheck />}
        <h2>{resubmitted && status === 'pending' ? '已在原记录上重新提交' : headings[status]}</h2>
        <p>{outcomeOf(work, kind)}</p>
        {isSharedSound && (
          <p>
            {status !== 'approved' && '审核通过后，'}请在创作广场的<b>「音频」栏</b>
            查看，「全部」栏不展示音频作品。
          </p>
        )}
        {refused.length > 0 && (
          <p>标签「{refused.join('、')}」已被平台下架，本次未生效，作品其余标签不受影响。</p>
        )}
        <Button onClick={onClose}>完成</Button>
      </div>
    </Modal>
  );
}
