import { Dices } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { Tabs } from '@/kit/controls/Tabs';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { maxDescriptionLength } from '../portraits/options';
import { polishStudioText } from '../texts/studioTexts';
import { TextPolishControl } from '../texts/TextPolishControl';
import { TagGroups } from './TagGroups';
import { addPhraseOnce, composeDescription, pickRandomTags, tagTexts } from './tags';
import { type ChosenTags, type VocabularyTab, vocabularyStyles, vocabularyTabs } from './vocabulary';
import styles from './vocabulary.module.css';

interface PortraitVocabularyDialogProps {
  initialTab?: VocabularyTab['key'];
  onApply(text: string): void;
  onClose(): void;
}

/** Writes a portrait's description from ready-made words. */
export function PortraitVocabularyDialog(props: PortraitVocabularyDialogProps) {
  const { initialTab = 'character', onApply, onClose } = props;
  const [tabKey, setTabKey] = useState<string>(initialTab);
  const [style, setStyle] = useState<string>(vocabularyStyles[0]);
  const [extra, setExtra] = useState('');
  const [chosen, setChosen] = useState<ChosenTags>({});
  /** Holds for as long as what it was made from stays the same. */
  const [polished, setPolished] = useState<{ source: string; text: string }>();
  const tab = vocabularyTabs.find(({ key }) => key === tabKey) ?? vocabularyTabs[0];
  const composed = composeDescription(style, extra, tagTexts(chosen));
  const valid = polished?.source === composed ? polished : undefined;
  const text = (valid?.text ?? composed).trim();
  if (!tab) return null;

  async function polish(modelId: string) {
    setPolished({ source: composed, text: await polishStudioText('portrait', composed, modelId) });
  }

  return (
    <Modal
      open
      title="人像词库"
      width={820}
      height={680}
      classNames={{ body: styles.body }}
      onClose={onClose}
      footer={
        <div className={`cx-row cx-grow ${styles.foot}`}>
          <TextPolishControl disabled={!composed} onPolish={polish} />
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button
            disabled={!text}
            onClick={() => {
              onApply(text);
              onClose();
            }}
          >
            使用
          </Button>
        </div>
      }
    >
      <Tabs
        value={tab.key}
        tabs={vocabularyTabs.map(({ key, label }) => ({ value: key, label }))}
        onChange={setTabKey}
      />
      <div className={`cx-row cx-wrap ${styles.toolbar}`}>
        <Select
          aria-label="风格"
          value={style}
          options={vocabularyStyles.map(value => ({
            value,
            label: value,
            triggerLabel: `风格：${value}`,
          }))}
          onChange={setStyle}
        />
        {tab.phrases.map(phrase => (
          <Chip key={phrase} onSelect={() => setExtra(addPhraseOnce(extra, phrase))}>
            {phrase}
          </Chip>
        ))}
        <Button
          variant="secondary"
          size="sm"
          iconLeft={<Dices />}
          onClick={() => setChosen(pickRandomTags(chosen, tab.groups))}
        >
          随机试试
        </Button>
      </div>
      <div className={styles.groups}>
        <TagGroups groups={tab.groups} chosen={chosen} onChange={setChosen} />
      </div>
      <div className={`cx-stack cx-second ${styles.text}`}>
        <div className="cx-stack cx-near">
          <span>
            补充描述
            <CharCounter count={extra.length} max={maxDescriptionLength} />
          </span>
          <TextArea
            rows={2}
            aria-label="补充描述"
            maxLength={maxDescriptionLength}
            placeholder="标签里没有的特征写在这里，比如面部细节、发饰、身体比例"
            value={extra}
            onChange={setExtra}
          />
        </div>
        {valid ? (
          <div className="cx-stack cx-near">
            将加入（已润色）：
            <TextArea
              rows={3}
              maxLength={maxDescriptionLength}
              aria-label="润色结果"
              value={valid.text}
              onChange={edited => setPolished({ source: composed, text: edited })}
            />
          </div>
        ) : (
          <p aria-live="polite">将加入：{composed || '还没有选择'}</p>
        )}
      </div>
    </Modal>
  );
}
