import { useStore } from 'zustand';
import { sendWindowEvent } from '@/common/windowEvents';
import { createRunGuard, tooFastText } from '@/generation/launch/regenerate/runGuard';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { toast } from '@/kit/dialogs/toast';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { startPictureRun } from '../../pictureRuns/start';
import { useImageToolQuote } from '../../pictureRuns/useImageToolQuote';
import { SCREENSHOT_REQUIRED_MESSAGE, type Shot } from '../records';
import { buildRetouchRequest, cleanImageOf } from '../request/buildRequest';
import { quotaWarning, referenceQuota } from '../request/quota';
import type { RetouchScene } from '../scene/openScene';
import { forgetWritten } from '../sessions';
import { Composer } from './Composer';
import { ReferenceStrip } from './ReferenceStrip';
import { type useImageModel, useTextModel } from './useChoices';
import { usePictureUrl } from './usePictureUrl';
import { usePolish } from './usePolish';
import { useReferences } from './useReferences';
import type { useRetouchWork } from './useRetouchWork';

/** Stops a second click from paying twice: the panel stays open, and its results take a while. */
const guard = createRunGuard();

export const preview = (imageUrl: string) => sendWindowEvent('orvex_open_lightbox', { imageUrl });

interface ParamsTabProps {
  nodeId: string;
  scene: RetouchScene;
  work: ReturnType<typeof useRetouchWork>;
  model: ReturnType<typeof useImageModel>;
  /** Given while a part of the canvas is being captured, with its preview if that is ready. */
  capturing: { preview?: Blob } | undefined;
  onCapture(): void;
  /** Captures the shot's part anew if the canvas has changed. Nothing when that fails, which the user is told. */
  latestOf(shot: Shot): Promise<Shot | undefined>;
}

/** The parts of a request: screenshot, references and prompt, with the price. */
export function ParamsTab({ nodeId, scene, work, model, capturing, onCapture, latestOf }: ParamsTabProps) {
  const { prompt, shot, referenceImages } = work;
  const { modelId, resolution } = model;
  const textModel = useTextModel();
  const hasMarkup = useStore(scene.state, state => state.hasMarkup);
  const quota = referenceQuota(modelId, referenceImages.length, hasMarkup || Boolean(shot?.screenshotClean));
  const references = useReferences({ quota, onAdd: work.addReferences, pasteOnCanvas: scene.paste });
  const { polishing, polish } = usePolish({
    nodeId,
    prompt,
    textModelId: textModel.modelId,
    screenshot: shot?.screenshot,
    onPolished: work.polished,
  });

  const screenshot = usePictureUrl(capturing ? capturing.preview : shot?.screenshot);
  const changed = usePictureUrl(shot && cleanImageOf(shot));
  // Marks drawn since the capture will be sent too.
  const hasAnnotations = shot?.taken ? hasMarkup : shot?.screenshotClean !== undefined;
  const price = useImageToolQuote({
    modelId,
    image: changed,
    isPending: shot !== undefined,
    outputCrop: shot?.screenshotPhoto ? undefined : shot?.screenshotCrop,
    imageSize: resolution,
    imageCount: 1 + (hasAnnotations ? 1 : 0) + referenceImages.length,
  });

  async function generate() {
    if (!shot) return toast.warning(SCREENSHOT_REQUIRED_MESSAGE);
    if (quota.overflow > 0) return toast.warning(quotaWarning(quota));
    if (!modelId || capturing) return;
    if (!guard.passThrottle(nodeId))
      return toast.warning(tooFastText, { duration: 1000, position: 'center' });
    const latest = await latestOf(shot);
    if (!latest) return;
    const request = buildRetouchRequest({
      nodeId,
      modelId,
      shot: latest,
      referenceImages,
      userHint: prompt,
      textModelId: textModel.modelId,
      imageSize: resolution,
    });
    if (startPictureRun('retouch', request)) forgetWritten(nodeId, work.imageUrl);
  }

  return (
    <>
      <Composer
        prompt={prompt}
        onPromptChange={work.setPrompt}
        textModel={textModel}
        onPolish={() => void polish()}
        polishing={polishing}
        onUndoPolish={work.promptBefore === undefined ? undefined : work.undoPolish}
        screenshot={screenshot}
        capturing={capturing !== undefined}
        onCaptureScreenshot={onCapture}
        onClearScreenshot={() => work.setShot(undefined)}
        onPreview={preview}
        referenceImages={referenceImages}
        referenceRow={
          <ReferenceStrip
            images={referenceImages}
            quota={quota}
            onAdd={references.openAddMenu}
            onRemove={work.removeReference}
            onPreview={preview}
          />
        }
        resolutions={model.resolutions}
        resolution={resolution}
        onResolutionChange={model.setResolution}
        price={
          modelId && (
            <PriceTag
              {...price}
              modelId={modelId}
              altModelId={resolveModelRoute(modelId).apiModelId}
              taskType="IMG2IMG"
              resolution={resolution}
            />
          )
        }
        canGenerate={modelId !== undefined}
        onGenerate={() => void generate()}
      />
      {references.overlays}
    </>
  );
}
