import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { runMediaJob } from '@/models/media/runMediaJob';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { clipToSize, toPixelRect } from '@/storage/media/pixels/geometry';
import type { FaceBox } from '../../recognition/faces/faceBoxes';
import { orderRun } from '../panel/orderRun';
import { cropEmotionFrame } from './atlas';
import { buildEmotionPrompt, type EmotionConfig } from './emotionConfig';

const log = createLog('emotion');

/** That part of the picture, as a PNG data URL. */
async function cropFaceBox(image: string, { x, y, width, height }: FaceBox): Promise<string> {
  const face = await renderImagePlan(image, {
    plan(size) {
      const box = clipToSize(toPixelRect({ left: x, top: y, width, height }, size), size);
      return {
        width: Math.max(1, box.width),
        height: Math.max(1, box.height),
        matrix: { e: -box.x, f: -box.y },
        type: 'image/png',
      };
    },
  });
  return runMediaJob('dataUrl', face);
}

async function orNothing(picture: Promise<string>, warning: string): Promise<string | undefined> {
  try {
    return await picture;
  } catch (error) {
    log.warn(warning, error);
    return undefined;
  }
}

export interface EmotionWish {
  image: string;
  /** The address of a picture of the user's own, or the cell of the atlas. */
  frame: string | { row: number; col: number };
  face: FaceBox | undefined;
}

/** What shows the model which face to change and how it shall look, as far as the pictures for that can be had. */
export async function drawEmotionPictures({ image, frame: chosen, face }: EmotionWish) {
  const [size, frame, person] = await Promise.all([
    getImageNaturalSize(image),
    orNothing(
      typeof chosen === 'string' ? Promise.resolve(chosen) : cropEmotionFrame(chosen.row, chosen.col),
      '表情参考帧裁剪失败，退化为纯提示词生成：',
    ),
    face && orNothing(cropFaceBox(image, face), '人脸裁剪失败，退化为两图形态：'),
  ]);
  return { size: size ?? { width: 1024, height: 1024 }, frame, person: frame && person };
}

interface EmotionSubmission {
  nodeId: string;
  modelId: string;
  emotion: string;
  config: EmotionConfig;
  drawn: Awaited<ReturnType<typeof drawEmotionPictures>>;
  hasFace: boolean;
}

function tellWhatWasSent(pictures: number, hasFace: boolean): void {
  const noFace = hasFace ? '（未能带上人脸参考）' : '';
  if (pictures === 2) toast.success('表情调整任务已提交');
  else if (pictures === 1) toast.success(`表情调整任务已提交${noFace}`);
  else toast.warning(`表情参考帧生成失败，已按纯文字描述提交，效果可能偏弱${noFace}`);
}

export function submitEmotionRequest(submission: EmotionSubmission): void {
  const { nodeId, modelId, emotion, config, drawn, hasFace } = submission;
  const { size, frame, person } = drawn;
  const extraImages = [person, frame].filter(picture => picture !== undefined);
  const pictures = person ? 'face' : frame ? 'frame' : 'none';
  const prompt = buildEmotionPrompt(emotion, size, pictures, config.template);
  const hasStarted = orderRun('orvex_emotion_request', { nodeId, modelId, prompt, extraImages });
  if (hasStarted) tellWhatWasSent(extraImages.length, hasFace);
}
