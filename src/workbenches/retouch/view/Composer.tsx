import { Crop, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useMemo } from 'react';
import { PromptField } from '@/console/prompt/field/PromptField';
import { TextModelPopover } from '@/generation/panels/TextModelPopover';
import type { Resolution } from '@/generation/rules/resolution';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { isComposingKey } from '@/kit/keys';
import { Spinner } from '@/kit/status/Loading';
import { referenceItems, tokenizeReferenceMentions } from '../request/mentions';
import styles from './composer.module.css';
import type { useTextModel } from './useChoices';

interface ComposerProps {
  prompt: string;
  onPromptChange(prompt: string): void;
  textModel: ReturnType<typeof useTextModel>;
  onPolish(): void;
  polishing: boolean;
  onUndoPolish?(): void;
  /** The address of the screenshot, if there is one. During a capture it may be a preview. */
  screenshot: string | undefined;
  capturing: boolean;
  onCaptureScreenshot(): void;
  onClearScreenshot(): void;
  onPreview(image: string): void;
  referenceImages: readonly string[];
  referenceRow: ReactNode;
  resolutions: readonly Resolution[];
  resolution: Resolution;
  onResolutionChange(resolution: Resolution): void;
  price: ReactNode;
  canGenerate: boolean;
  onGenerate(): void;
}

const none: readonly never[] = [];

/** The first Escape leaves the field. Only the next one closes the panel. */
function leaveOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || isComposingKey(event)) return;
  event.stopPropagation();
  (document.activeElement as HTMLElement | null)?.blur();
}

/** The prompt for the model, and the pictures that go with it. */
export function Composer(props: ComposerProps) {
  const { prompt, textModel, polishing, capturing, referenceImages, resolutions } = props;
  const tokens = useMemo(
    () => tokenizeReferenceMentions(prompt, referenceImages.length),
    [prompt, referenceImages.length],
  );
  const canvasItems = useMemo(() => referenceItems(referenceImages), [referenceImages]);
  return (
    <div className={styles.composer}>
      <div className={styles.inputs}>
        <ScreenshotSlot {...props} />
        {props.referenceRow}
        <section className={`cx-stack ${styles.block}`}>
          <header>
            <span>修图说明</span>
            {props.onUndoPolish && (
              <button type="button" className={styles.link} onClick={props.onUndoPolish}>
                撤销润色
              </button>
            )}
          </header>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: only takes a key that the field leaves over */}
          <div className={styles.prompt} onKeyDown={leaveOnEscape}>
            <PromptField
              label="修图提示词（可选）"
              placeholder="补充说明怎么改，例如：把窗户换成木门（不填则按画布标注意图精修）"
              prompt={prompt}
              tokens={tokens}
              mentions={{
                assets: none,
                canvasItems,
                canvasBadge: '参考图',
                emptyText: '还没有参考图，可点上方「+」添加',
                write: name => `@${name}`,
              }}
              onChange={props.onPromptChange}
            />
          </div>
        </section>
        {resolutions.length > 1 && (
          <div className={styles.size}>
            <span>清晰度</span>
            <SegmentedControl
              size="sm"
              aria-label="清晰度"
              value={props.resolution}
              options={resolutions.map(value => ({ value, label: value }))}
              onChange={props.onResolutionChange}
            />
          </div>
        )}
      </div>
      <footer>
        <div className={`cx-row ${styles.actions}`}>
          <TextModelPopover
            {...textModel}
            label="提示词润色"
            modelLabel="润色模型"
            modelAriaLabel="润色模型"
            actionLabel="开始润色"
            priceModelId={textModel.modelId}
            busy={polishing}
            disabled={capturing}
            onRun={props.onPolish}
          />
          {props.price}
          <Button disabled={capturing || !props.canGenerate} onClick={props.onGenerate}>
            {capturing ? '截图中…' : '生成'}
          </Button>
        </div>
        <p>
          {textModel.modelId
            ? '可点「文本润色」润色提示词；生成时该模型还会先解读画布标注再交生图模型，共两次调用。'
            : '不选则直接生图（一次调用）。选一个模型后可使用「文本润色」，且生成时会先解读画布标注，标注遵循度更高。'}
        </p>
      </footer>
    </div>
  );
}

function ScreenshotSlot({
  screenshot,
  capturing,
  onCaptureScreenshot,
  onClearScreenshot,
  onPreview,
}: ComposerProps) {
  if (capturing)
    return (
      <div className={styles.screenshot} role="status">
        {screenshot && (
          <img className="cx-contain" src={screenshot} alt="画布截图（处理中）" draggable={false} />
        )}
        <span className={styles.capturing}>
          <Spinner />
          正在截取…
        </span>
      </div>
    );
  if (!screenshot)
    return (
      <button type="button" aria-label="截图" className={styles.capture} onClick={onCaptureScreenshot}>
        <Crop size={18} aria-hidden />
        <strong>截图</strong>
        <span>框选要发给模型的画面</span>
      </button>
    );
  return (
    <div className={styles.screenshot}>
      <img
        className="cx-contain"
        src={screenshot}
        alt="画布截图"
        title="双击放大预览"
        draggable={false}
        onDoubleClick={() => onPreview(screenshot)}
      />
      <button type="button" className={styles.remove} aria-label="移除截图" onClick={onClearScreenshot}>
        <X size={12} />
      </button>
      <Button size="sm" variant="secondary" iconLeft={<Crop />} onClick={onCaptureScreenshot}>
        重新截图
      </Button>
    </div>
  );
}
