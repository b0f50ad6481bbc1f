import { MousePointerClick, Text } from 'lucide-react';
import { referencePickStore, startReferencePick } from '@/canvas/view/modes/referencePick';
import { sendWindowEvent } from '@/common/windowEvents';
import { FocusCropButton, openFocusEditor } from '@/console/references/strip/FocusCropButton';
import { MediaFace } from '@/console/references/strip/MediaFace';
import { LargePreview } from '@/console/references/strip/MediaTip';
import thumbs from '@/console/references/strip/thumb.module.css';
import { placesWhenSent } from '@/generation/prompt/referenceTokens';
import { tellInteraction } from '../state/actions';
import type { Card } from '../state/card';
import { clearExtension } from '../state/extension';
import { disconnect, removeFocusCrop } from '../state/references';
import { CardThumb } from './CardThumb';
import styles from './card.module.css';
import { useCardState } from './useCardState';

function PickButton({ nodeId, disabledTitle }: { nodeId: string; disabledTitle: string | undefined }) {
  const isPressed = referencePickStore(pick => pick.targetNodeId === nodeId && pick.purpose === 'reference');
  const title =
    disabledTitle ?? (isPressed ? '退出「从画布选择参考」' : '从画布选择参考：点击画布节点即连线进参考');
  function toggle() {
    if (disabledTitle) return;
    sendWindowEvent('orvex_close_focus_editor');
    tellInteraction();
    startReferencePick(nodeId);
  }
  return (
    <button
      type="button"
      className={`${thumbs.tile} ${styles.pick}`}
      title={title}
      aria-label={title}
      aria-pressed={isPressed}
      aria-disabled={disabledTitle !== undefined}
      onClick={toggle}
    >
      <MousePointerClick size={16} aria-hidden />
      参考
    </button>
  );
}

/** The references of the node, and the buttons to add more. */
export function CardReferences({ card }: { card: Card }) {
  const state = useCardState(
    card,
    'mode',
    'refs',
    'clip',
    'focusCrops',
    'sent',
    'taskType',
    'imageBlockReason',
    'mentionsEnabled',
  );
  const { mode, refs, focusCrops, clip, sent, imageBlockReason: blockReason } = state;
  const extension = clip?.kind === 'extend' ? clip : undefined;
  const videos = extension ? [] : refs.refVideos;
  const makesPictures = mode === 'IMAGE' || mode === 'VIDEO';
  const takesNothing = makesPictures && !state.mentionsEnabled && state.taskType !== 'LIP_SYNC';

  const images = refs.references.map(({ nodeId = '', imageUrl, displayName }, index) => ({
    nodeId,
    imageUrl,
    displayName: displayName ?? `参考图 ${index + 1}`,
  }));
  const [first] = images;
  const places = placesWhenSent(images.map(({ imageUrl: url }) => ({ kind: 'image', url })));
  const isFramePair = state.taskType === 'FIRST_LAST_FRAME';
  const focusTarget = {
    target: 'workbench',
    workbenchNodeId: card.nodeId,
    allReferenceImages: images,
  } as const;
  /** A reference from a group or a stack has no connection of its own that could be removed. */
  const fromNode = (nodeId: string | undefined) => ({
    nodeId,
    onRemove:
      nodeId && !refs.groupMemberNodeIds.includes(nodeId) ? () => disconnect(card, nodeId) : undefined,
  });

  return (
    <div className={styles.references}>
      <PickButton
        nodeId={card.nodeId}
        disabledTitle={takesNothing ? (blockReason ?? '当前功能不使用参考图') : undefined}
      />
      {makesPictures && focusCrops.length === 0 && (
        <FocusCropButton
          {...focusTarget}
          label="聚焦"
          source={first && { ...first, name: first.displayName }}
          disabled={blockReason !== undefined}
          disabledTitle={blockReason}
        />
      )}
      <ul aria-label="节点参考">
        {images.map(({ nodeId, imageUrl, displayName }, index) => {
          const previewUrl = refs.referencePreviews[nodeId] ?? imageUrl;
          const peek = <LargePreview item={{ previewUrl, displayName }} />;
          return (
            <CardThumb
              key={nodeId}
              {...fromNode(nodeId)}
              name={displayName}
              badge={isFramePair ? ['首', '尾'][index] : (places[index] ?? index) + 1}
              peek={peek}
              isIgnored={sent.image === 0}
            >
              <MediaFace item={{ kind: 'image', url: imageUrl, previewUrl }} />
            </CardThumb>
          );
        })}
        {focusCrops.map(({ id, imageUrl }) => (
          <CardThumb
            key={id}
            name="点击重新框选聚焦区域"
            badge="聚焦"
            isIgnored={sent.image === 0}
            removeTitle="移除该裁剪参考"
            onClick={() => openFocusEditor(focusTarget)}
            onRemove={() => removeFocusCrop(card, id)}
          >
            <MediaFace item={{ kind: 'image', url: imageUrl, previewUrl: imageUrl }} />
          </CardThumb>
        ))}
        {extension && (
          <CardThumb
            name="延长源视频"
            nodeId={extension.sourceNodeId}
            removeTitle="移除该参考视频"
            onRemove={() => clearExtension(card)}
          >
            <MediaFace item={{ kind: 'video', url: extension.source, previewUrl: extension.source }} />
          </CardThumb>
        )}
        {videos.map((url, index) => {
          const nodeId = refs.refVideoNodeIds[index];
          const name = refs.sourceNames[nodeId ?? ''] ?? `参考视频 ${index + 1}`;
          return (
            <CardThumb key={nodeId ?? url} {...fromNode(nodeId)} name={name} isIgnored={sent.video === 0}>
              <MediaFace item={{ kind: 'video', url, previewUrl: refs.refVideoPosters[index] ?? url }} />
            </CardThumb>
          );
        })}
        {refs.refAudios.map((url, index) => {
          const nodeId = refs.refAudioNodeIds[index];
          return (
            <CardThumb
              key={nodeId}
              {...fromNode(nodeId)}
              name={`参考音频 ${index + 1}`}
              isIgnored={sent.audio === 0}
            >
              <MediaFace item={{ kind: 'audio', url, previewUrl: url }} />
            </CardThumb>
          );
        })}
        {refs.textRefs.map(({ nodeId, name = '文本上文', text }, index) => (
          <CardThumb
            key={nodeId}
            nodeId={nodeId}
            name={name}
            badge={index + 1}
            peek={<span className={thumbs.peek}>{text}</span>}
          >
            <span className={thumbs.face}>
              <Text size={18} aria-hidden />
            </span>
          </CardThumb>
        ))}
      </ul>
    </div>
  );
}
