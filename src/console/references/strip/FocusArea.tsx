import type { FocusCrop } from '@/canvas/model/records';
import { useConsole } from '../../store';
import { ofKind } from '../selection/kinds';
import { useReferences } from '../store';
import { FocusCropButton, openFocusEditor } from './FocusCropButton';
import { MediaFace } from './MediaFace';
import { RemoveButton } from './RemoveButton';
import styles from './thumb.module.css';

const picture = (url: string) => ({ kind: 'image', url, previewUrl: url }) as const;

function removeCrop(crop: FocusCrop) {
  useConsole.setState(({ focusCrops }) => ({ focusCrops: focusCrops.filter(({ id }) => id !== crop.id) }));
}

/** The regions that the user has framed, or else the chip to frame one. */
export function FocusArea() {
  const crops = useConsole(state => state.focusCrops);
  const isUsable = useReferences(references => references.assetMentionsEnabled);
  const images = ofKind(
    useReferences(references => references.mediaItems),
    'image',
  ).map(({ nodeId, url, displayName }) => ({ nodeId, imageUrl: url, displayName }));
  const [first] = images;
  if (crops.length === 0) {
    return (
      <FocusCropButton
        target="control"
        label="聚焦"
        source={first && { ...first, name: first.displayName }}
        allReferenceImages={images}
        disabled={!isUsable}
        disabledTitle="当前功能不使用参考图，请先切换到需要参考图的功能"
        guide="在画布的任意图片上框选一块区域，让模型着重参考它"
      />
    );
  }
  return crops.map(crop => {
    const original = crop.sourceNodeId && crop.sourceImageUrl;
    return (
      <div key={crop.id} className={styles.cell}>
        <button
          type="button"
          className={styles.thumb}
          title={`点击重新框选聚焦区域${original ? '（左下角原图与裁剪图一起发送）' : ''}`}
          onClick={() => openFocusEditor({ target: 'control', allReferenceImages: images })}
        >
          <MediaFace item={picture(crop.imageUrl)} />
          <span className={styles.number}>聚焦</span>
          {original && (
            <span className={styles.original}>
              <MediaFace item={picture(original)} />
            </span>
          )}
        </button>
        <RemoveButton title="移除该裁剪参考" label="移除该裁剪参考" onRemove={() => removeCrop(crop)} />
      </div>
    );
  });
}
