import { Play, Square } from 'lucide-react';
import { useEffect, useState } from 'react';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';
import { useVoicePreview } from '@/console/model/voices/useVoicePreview';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { toast } from '@/kit/dialogs/toast';
import { Banner } from '@/kit/status/Banner';
import { showSpeechPage } from '../shell/navigation';
import type { SpeechPanelProps } from '../shell/pages';
import '../events';
import { type SpeechTemplate, speechTemplates, TEMPLATE_CATEGORIES } from './speechTemplates';
import styles from './templates.module.css';

const preview = (text: string | null) => sendWindowEvent('tts-preview-script', { text });

/** Ready-made scripts. Pointing at one shows it over the page's own. */
export function TemplatesPanel({ page, onApplied }: SpeechPanelProps) {
  const [category, setCategory] = useState<SpeechTemplate['category']>(TEMPLATE_CATEGORIES[0]);
  const examples = useVoicePreview(
    id => speechTemplates.find(template => template.id === id)?.audioUrl,
    true,
    () => toast.error('试听加载失败，检查下网络'),
  );
  useEffect(() => () => preview(null), []);

  function apply({ script, category }: SpeechTemplate) {
    preview(null);
    // Only the page "audio-gen" takes references.
    const takesReferences = category === '参考生成';
    showSpeechPage(takesReferences || page === 'audio-gen' ? 'audio-gen' : 'speech', { script });
    onApplied();
  }
  return (
    <div className={`cx-column ${styles.panel}`}>
      <NewsBanner />
      <SegmentedControl
        size="sm"
        aria-label="模板分类"
        value={category}
        options={TEMPLATE_CATEGORIES.map(value => ({ value, label: value }))}
        onChange={setCategory}
      />
      {speechTemplates
        .filter(template => template.category === category)
        .map(template => (
          <TemplateCard
            key={template.id}
            template={template}
            playing={examples.playingId === template.id}
            onPlay={() => examples.toggle(template.id)}
            onApply={() => apply(template)}
          />
        ))}
    </div>
  );
}

function NewsBanner() {
  const [isClosed, setClosed] = useState(
    () => readSetting(settingsKeys.speechTemplateBannerDismissed) === '1',
  );
  function close() {
    writeSetting(settingsKeys.speechTemplateBannerDismissed, '1');
    setClosed(true);
  }
  return (
    !isClosed && (
      <Banner variant="brand" onClose={close}>
        <strong>语音合成能力实现新突破！</strong>
        结合提示词和参考音频合成多人物多音色音频，可参考音色、情感、风格、节奏等
      </Banner>
    )
  );
}

interface TemplateCardProps {
  template: SpeechTemplate;
  playing: boolean;
  onPlay(): void;
  onApply(): void;
}

function TemplateCard({ template, playing, onPlay, onApply }: TemplateCardProps) {
  const { title, desc, cover, audioUrl, script } = template;
  const playLabel = playing ? '停止试听' : '试听示例';
  return (
    <article
      className={styles.card}
      aria-label={title}
      onPointerEnter={() => preview(script)}
      onPointerLeave={() => preview(null)}
      onFocus={() => preview(script)}
      onBlur={() => preview(null)}
    >
      <div className={styles.cover} style={{ background: cover }} data-playing={playing || undefined}>
        <span className={styles.disc} aria-hidden>
          <span style={{ background: cover }} />
        </span>
        <span className={styles.actions}>
          {audioUrl && (
            <IconButton size="sm" label={playLabel} title={playLabel} onClick={onPlay}>
              {playing ? <Square /> : <Play />}
            </IconButton>
          )}
          <Button size="sm" onClick={onApply}>
            制作同款
          </Button>
        </span>
      </div>
      <strong>{title}</strong>
      <p>{desc}</p>
    </article>
  );
}
