import { FileText } from 'lucide-react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { DialogButton } from '../../editor/DialogButton';
import { changeComicMeta } from '../../editor/projectEdits';
import { isComicPlanKey } from '../../planKeys';
import { planPresets } from '../builtIn/planPresets';
import { useComicPromptSet } from '../promptSet';
import { TemplateDialog } from '../settings/TemplateDialog';
import { StyleChoice } from '../styles/StyleChoice';
import { PageCount } from './PageCount';
import styles from './setup.module.css';

const modes = [
  { value: 'short', label: '短篇' },
  { value: 'long', label: '长篇 · 分章' },
] as const;

function ModeChoice() {
  const { nodeId } = useComicWorkbench();
  const mode = useComic(({ meta }) => (meta.workMode === 'long' ? 'long' : 'short'));
  return (
    <section>
      <h3>创作模式</h3>
      <SegmentedControl
        aria-label="创作模式"
        size="sm"
        value={mode}
        options={modes}
        onChange={workMode => changeComicMeta(nodeId, { workMode })}
      />
    </section>
  );
}

/** The hint for a preset. The site's own presets have none. */
const hintOf = (key: string) => (isComicPlanKey(key) ? planPresets[key].hint : undefined);

function PresetChoice() {
  const { nodeId } = useComicWorkbench();
  const plan = useComic(({ meta }) => meta.plan);
  const presets = useComicPromptSet().blocks.filter(({ category }) => category === 'preset');
  return (
    <section>
      <h3>提示词方案</h3>
      <fieldset className={`cx-stack ${styles.presets}`} aria-label="提示词方案">
        {presets.map(({ blockKey, title, content }) => (
          <button
            key={blockKey}
            type="button"
            className="cx-choice"
            aria-pressed={blockKey === plan}
            title={content}
            onClick={() => changeComicMeta(nodeId, { plan: blockKey })}
          >
            <strong>{title || blockKey}</strong>
            {hintOf(blockKey) && <small className="cx-cut cx-fine">{hintOf(blockKey)}</small>}
          </button>
        ))}
      </fieldset>
    </section>
  );
}

/** Chooses how the story is told, and its style. */
export const PlanOptions = () => (
  <>
    <ModeChoice />
    <PresetChoice />
    <PageCount />
    <StyleChoice />
    <section>
      <DialogButton label="项目提示词模板" Icon={FileText} Dialog={TemplateDialog} />
    </section>
  </>
);
