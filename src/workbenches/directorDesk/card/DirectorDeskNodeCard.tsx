/*
 * Draws a director desk's node as a card with a backdrop, a footer of counts and tools, and a box
 * of details on demand. The stored scene text is summarized in one place, and the footer and the
 * box both take their numbers from it. The ways into the desk share one handler, which sends a
 * window event with the node's id. While `lodActive` is set, the footer and the box are left out,
 * and only the picture or mark and the badge remain.
 */
import { Box, Camera, Download, Info } from 'lucide-react';
import { type CSSProperties, useMemo, useState } from 'react';
import { useIsReadonly, useOpenGraphValue } from '@/canvas/model/hooks';
import { openDocument } from '@/canvas/model/openDocument';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { FloatingBox } from '@/canvas/nodes/shell/FloatingBox';
import { sendWindowEvent } from '@/common/windowEvents';
import { IconButton } from '@/kit/controls/IconButton';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { OpenWorkbenchButton } from '@/workbenches/frame/card/WorkbenchCard';
import '../events';
import { offeredBackdrop } from '../document/offeredBackdrop';
import { type DirectorDeskSummary, summarizeDesk } from '../document/summary';
import { storedSceneOf } from '../store/storedScene';
import styles from './card.module.css';

/** The scene's numbers, shown beside the card. */
function DeskInfo({ summary }: { summary: DirectorDeskSummary }) {
  // The labels also serve as React keys below, so no two rows may have the same one. Any view mode
  // other than `camera` is shown as the director's view.
  const rows = [
    ['类型', '3D 导演台'],
    ['角色', summary.characterCount],
    ['对象', summary.objectCount],
    ['机位', summary.cameraCount],
    ['视角', summary.viewMode === 'camera' ? '机位预览' : '导演视角'],
  ];
  return (
    <FloatingBox side="right">
      <section aria-label="节点信息" className={`cx-panel ${styles.info}`}>
        <h3>节点信息</h3>
        <dl className="cx-stack cx-near">
          {rows.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </section>
    </FloatingBox>
  );
}

/** The scene's background colour. A stored text that is no colour is ignored by the style. */
const colorOf = ({ director3dBackgroundColor: color }: NodeView['data']) =>
  typeof color === 'string' && color ? color : '#10172a';

/** A director desk on the canvas: a summary of its scene, and the way into the desk. */
export function DirectorDeskNodeCard({ node }: { node: NodeView }) {
  const { id, data, lodActive } = node;
  // Without a stored scene the footer shows an invitation to build one instead of counts.
  const text = storedSceneOf(data);
  // Tied to the text, so that hovering or selecting the node, which renders the card again,
  // doesn't summarize an unchanged scene.
  const summary = useMemo(() => summarizeDesk(text), [text]);
  const { characterCount, objectCount, cameraCount } = summary;
  const [hasInfo, setHasInfo] = useState(false);
  // `hasInfo` isn't reset when the tools disappear: the box hides with them once the node is
  // neither hovered nor selected, and comes back with the next hover until the button turns it
  // off.
  const hasTools = !lodActive && (node.isHovered || node.selected);
  // The lookup takes the whole open document, not just this node's data, so it goes through the
  // graph hook.
  const backdrop = useOpenGraphValue(() => offeredBackdrop(id, openDocument)?.url);
  // While this is empty, the large box icon takes the picture's place.
  const shown = useSmallPicture(backdrop);
  const isReadonly = useIsReadonly();
  // The check matters for the double click on the card, which is bound even when the canvas is
  // readonly. The two buttons that use this handler aren't rendered then.
  const open = () => !isReadonly && sendWindowEvent('orvex_open_director_desk', { nodeId: id });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same
    <div className={styles.card} style={{ '--sky': colorOf(data) } as CSSProperties} onDoubleClick={open}>
      {shown && <GatedImage src={shown} className={styles.backdrop} />}
      <span className={styles.badge}>
        <Box size={12} aria-hidden />
        3D 导演台
      </span>
      {!shown && <Box size={40} strokeWidth={1} aria-hidden className={styles.mark} />}
      {!lodActive && (
        <footer>
          <small>
            {text
              ? `${characterCount} 角色 · ${objectCount} 对象 · ${cameraCount} 机位`
              : '搭建场景，截取分镜'}
          </small>
          {hasTools && (
            // A double click on one of them isn't meant for the card.
            // biome-ignore lint/a11y/noStaticElementInteractions: it keeps clicks to itself
            <span className={`nodrag ${styles.tools}`} onDoubleClick={event => event.stopPropagation()}>
              {!isReadonly && (
                <IconButton size="sm" label="截图到画布" title="截图到画布（在工作台内截取）" onClick={open}>
                  <Camera />
                </IconButton>
              )}
              <IconButton size="sm" label="下载" title="暂无可下载媒体" disabled>
                <Download />
              </IconButton>
              <IconButton
                size="sm"
                label="节点信息"
                title="节点信息"
                active={hasInfo}
                aria-pressed={hasInfo}
                onClick={() => setHasInfo(!hasInfo)}
              >
                <Info />
              </IconButton>
            </span>
          )}
          {!isReadonly && <OpenWorkbenchButton onOpen={open} />}
        </footer>
      )}
      {hasTools && hasInfo && <DeskInfo summary={summary} />}
    </div>
  );
}
