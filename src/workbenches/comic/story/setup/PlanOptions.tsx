import { FileText } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { changeComicMeta } from '../../editor/projectEdits';
import { useComicPromptSet } from '../promptSet';
import { TemplateDialog } from '../settings/TemplateDialog';
import { StyleChoice } from '../styles/StyleChoice';
import { PageCount } from './PageCount';
import styles from './setup.module.css';

function PresetChoice() {
  const { nodeId } = useComicWorkbench();
  const plan = useComic(({ meta }) => meta.plan);
  const presets = useComicPromptSet().blocks.filter(({ category }) => category === 'preset');
  return (
    <section>
      <h3>提示词方案</h3>
      <fieldset className={styles.presets} aria-label="提示词方案">
        {presets.map(({ blockKey, title, content }) => (
          <button
            key={blockKey}
            type="button"
            aria-pressed={blockKey === plan}
            title={content}
            onClick={() => changeComicMeta(nodeId, { plan: blockKey })}
          >
            <strong>{title || blockKey}</strong>
            <small>{content}</small>
          </button>
        ))}
      </fieldset>
    </section>
  );
}

/** How the story is told, and how it looks. */
export function PlanOptions() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <PresetChoice />
      <PageCount />
      <StyleChoice />
      <section>
        <Button size="sm" variant="ghost" iconLeft={<FileText />} onClick={() => setOpen(true)}>
          项目提示词模板
        </Button>
      </section>
      {isOpen && <TemplateDialog onClose={() => setOpen(false)} />}
    </>
  );
}
