import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import type { Size } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { onWindowEvents } from '@/common/windowEvents';
import { handleCaptures } from './captures';
import { addCapturedFrame, addDerivedImageResult, writeSketch } from './derivedImages';
import { settleMidjourneyAction } from './midjourneyActions';
import { handleAddSliceGridToCanvas, handleAddSliceToCanvas } from './slices';
import { handleVideoTranscodeResult } from './transcodes';

const editFeatures = { annotate: '标注', rotate: '旋转', resize: '改尺寸', compress: '压缩' };

const named = (word: string, baseName: string) => ({ suffix: word, feature: word, baseName });

const sizeFor = (pixels: Size | undefined) => pixels && fitMediaNodeSize(pixels.width, pixels.height);

/** Turns what tools have made into nodes. It outlives the editor: work may end after its project was left. */
export function startMediaResults(): () => void {
  return onWindowEvents({
    orvex_extract_image_from_node: ({ sourceNodeId, imageIndex, image, pixels }) =>
      addDerivedImageResult({
        sourceNodeId,
        image,
        ...named('提取', 'extract'),
        suffix: String(imageIndex + 1),
        size: sizeFor(pixels),
      }),
    orvex_merge_slices: ({ sourceNodeId, mergedUrl: image, lineageSourceIds, pixels }) =>
      addDerivedImageResult({
        sourceNodeId,
        image,
        lineageSourceIds,
        size: sizeFor(pixels),
        ...named('合成', 'merged'),
      }),
    orvex_adjust_result({ sourceNodeId, src: image, params }) {
      const data = isRecord(params) ? { adjustParams: params } : undefined;
      return addDerivedImageResult({ sourceNodeId, image, data, ...named('调色', 'adjust') }) !== undefined;
    },
    orvex_image_edit_result({ sourceNodeId, src: image, kind, nameSuffix: suffix = '', pixels }) {
      if (kind === 'sketch') void writeSketch(sourceNodeId, image);
      else if (kind in editFeatures)
        addDerivedImageResult({
          sourceNodeId,
          image,
          ...named(editFeatures[kind], kind),
          suffix,
          size: sizeFor(pixels),
        });
    },
    orvex_add_slice_to_canvas: handleAddSliceToCanvas,
    orvex_add_slice_grid_to_canvas: handleAddSliceGridToCanvas,
    orvex_extract_single_frame: ({ nodeId, frameData, timestamp }) =>
      addCapturedFrame(nodeId, frameData, timestamp),
    'video-transcode-node-progress': handleVideoTranscodeResult,
    orvex_create_panorama_capture_node: handleCaptures,
    orvex_mj_action_settled: settleMidjourneyAction,
  });
}
