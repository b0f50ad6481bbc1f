import { Check, Film, Music } from 'lucide-react';
import { useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { MediaTile } from '@/library/pane/MediaTile';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { followFetchedMedia, mediaOfChain } from '../chain/chainMedia';
import type { RecipeChain } from '../chain/records';
import { modeLabels } from '../formats';
import { CoverMedia } from '../plaza/media/CoverMedia';
import styles from './publish.module.css';
import {
  buildOrigins,
  coverOf,
  modelNameOf,
  resolveUploadMode,
  rootOf,
  type SubmissionKind,
  summaryOf,
} from './submission';

interface LeavingContentProps {
  chain: RecipeChain;
  nodes: readonly CanvasNode[];
  kind: SubmissionKind;
}

const shownPrompts = 2;

/** All that leaves this machine with a work. */
export function LeavingContent({ chain, nodes, kind }: LeavingContentProps) {
  const [isExpanded, setExpanded] = useState(false);
  const root = rootOf(chain)?.data;
  const mode = resolveUploadMode(root);
  const cover = coverOf(root);
  const shownCover = useDisplayMediaUrl(cover);
  const isBought = buildOrigins(chain, nodes).some(
    origin => origin.node_id === chain.rootNodeId && origin.kind === 'purchased',
  );
  const promptOf = (data = root) => String(data?.prompt || data?.originalPrompt || '').trim();
  const upstream = chain.nodes
    .filter(({ id }) => id !== chain.rootNodeId)
    .map(({ id, data }) => ({ id, text: promptOf(data) }))
    .filter(({ text }) => text);
  const small = chain.nodes.map(({ data }) => data.output?.thumbnail);
  const attachments = mediaOfChain(followFetchedMedia(chain, nodes)).filter(
    ({ url }) => url !== cover && !small.includes(url),
  );
  const visibility = kind === 'sale' ? '成交后可见' : '所有人可见';
  return (
    <aside className={styles.leaving}>
      <h3>
        将随作品送出 <small>只读</small>
      </h3>
      <p className={styles.source}>
        <Check size={14} />
        来源校验通过 · {isBought ? '广场购得填入' : '软件内生成'}
      </p>
      <div className={styles.cover}>
        {mode !== 'prompt' && shownCover && (
          <CoverMedia mode={mode} src={shownCover} alt="" compact fit="contain" />
        )}
        <span>{modeLabels[mode]}</span>
      </div>
      <p className={styles.note}>生成通道 {modelNameOf(root) || '—'}</p>
      <section>
        <h4>
          提示词正文 <small>{visibility}</small>
        </h4>
        <p className={styles.prompt}>{promptOf() || '（该节点没有提示词正文）'}</p>
      </section>
      {upstream.length > 0 && (
        <section>
          <h4>
            上游参考的提示词（{upstream.length} 条） <small>{visibility}</small>
          </h4>
          {upstream.slice(0, isExpanded ? undefined : shownPrompts).map(({ id, text }) => (
            <p key={id} className={styles.prompt}>
              {text}
            </p>
          ))}
          {upstream.length > shownPrompts && (
            <button type="button" className={styles.more} onClick={() => setExpanded(!isExpanded)}>
              {isExpanded ? '收起' : `还有 ${upstream.length - shownPrompts} 条，展开查看`}
            </button>
          )}
          <p className={styles.note}>不想公开的话，请先在画布上断开该参考连线，再回来上传。</p>
        </section>
      )}
      <details open={attachments.length > 0}>
        <summary>参数概要{attachments.length > 0 && ` · 参考附件 ${attachments.length} 项`}</summary>
        <p className={styles.note}>{summaryOf(root) ?? '—'}</p>
        {attachments.length === 0 && <p className={styles.note}>无参考附件</p>}
        <div className={styles.attachments}>
          {attachments.map(({ url, kind: medium }) => (
            <span key={url}>
              {medium === 'video' && <Film aria-label="视频" />}
              {medium === 'audio' && <Music aria-label="音频" />}
              {medium === 'image' && <MediaTile url={url} type="image" />}
            </span>
          ))}
        </div>
      </details>
    </aside>
  );
}
