import { BookOpenText } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { Banner } from '@/kit/status/Banner';
import { canUploadAvatarMedia } from '../../clips/uploads';
import { maxDescriptionLength, type StudioModel } from '../portraits/options';
import { extendDescription } from '../vocabulary/tags';
import { descriptionExamples } from '../vocabulary/vocabulary';
import styles from './dialog.module.css';
import { ReferenceField } from './ReferenceField';
import { ModelChoice, PersonChoice, PictureChoice } from './StudioParams';
import { primaryModeOf, type usePortraitForm } from './usePortraitForm';

interface PortraitComposerProps {
  studio: ReturnType<typeof usePortraitForm>;
  models: readonly StudioModel[];
  hasCanvas: boolean;
  price: ReactNode;
  onOpenVocabulary(): void;
  onPick(mode: 'library' | 'canvas' | 'images'): void;
  onPreview(url: string): void;
  onPrimary(): void;
}

/** Where a portrait is described. */
export function PortraitComposer(props: PortraitComposerProps) {
  const { studio, models, hasCanvas, price, onOpenVocabulary, onPick, onPreview, onPrimary } = props;
  const { form, change } = studio;
  const { description, params, refUrl } = form;
  const field = useRef<HTMLTextAreaElement>(null);
  const mode = primaryModeOf(form);
  const onChange = (changed: typeof params) => change({ params: changed });

  return (
    <section aria-label="生成参数" className={styles.composer}>
      <div className={styles.settings}>
        <h3 className="cx-title">创意描述</h3>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the field itself */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard reaches the field itself */}
        <div
          className={styles.description}
          onClick={({ target, currentTarget }) => target === currentTarget && field.current?.focus()}
        >
          <ReferenceField
            refUrl={refUrl}
            isBusy={studio.isStoring}
            canUpload={canUploadAvatarMedia()}
            onRemove={() => change({ refUrl: undefined })}
            onUpload={file => void studio.uploadReference(file)}
            hasCanvas={hasCanvas}
            onPreview={onPreview}
            onPick={onPick}
          />
          <TextArea
            ref={field}
            rows={5}
            maxLength={maxDescriptionLength}
            aria-label="创意描述"
            placeholder="描述你想要的数字人：外貌、着装、场景、姿势……"
            value={description}
            onChange={text => change({ description: text })}
          />
          <div className={`cx-ends ${styles.descriptionFoot}`}>
            <Button variant="ghost" size="sm" iconLeft={<BookOpenText />} onClick={onOpenVocabulary}>
              人像词库
            </Button>
            <CharCounter count={description.length} max={maxDescriptionLength} />
          </div>
        </div>
        <div className={styles.examples}>
          <span>试试</span>
          {descriptionExamples.map(({ label, text }) => (
            <Chip key={label} onSelect={() => change({ description: extendDescription(description, text) })}>
              {label}
            </Chip>
          ))}
        </div>
        <h3 className="cx-title">基础设置</h3>
        <ModelChoice models={models} params={params} onChange={onChange} />
        <PersonChoice params={params} onChange={onChange} />
        <PictureChoice models={models} params={params} onChange={onChange} />
      </div>
      <footer className={styles.composerFoot}>
        {studio.error && <Banner variant="warn">{studio.error}</Banner>}
        <div className="cx-row">
          {mode === 'generate' && price}
          <Button
            generates
            className={styles.primary}
            disabled={mode === 'disabled' || studio.isStoring}
            onClick={onPrimary}
          >
            {mode === 'use-ref' ? '直接用这张' : '生成'}
          </Button>
        </div>
      </footer>
    </section>
  );
}
