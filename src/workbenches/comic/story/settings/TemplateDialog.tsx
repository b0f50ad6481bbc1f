import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { useDraft } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { currentProject } from '@/projects/open/openProject';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { comicToast } from '../../editor/projectEdits';
import { patchComic } from '../../project/patch';
import type { ComicPromptTemplate } from '../../records';
import styles from './settings.module.css';
import { newTemplate, saveTemplate, templateTypeLabel, templateTypes, toggleTemplate } from './templateEdits';

async function askToDelete(nodeId: string, { id, name, enabled }: ComicPromptTemplate) {
  const consequence = enabled ? '该模板正在启用中，删除后生图将回落默认设定。' : '';
  const isSure = await confirmDialog({
    title: '删除模板',
    message: `确定删除模板「${name}」吗？${consequence}删除后不可恢复。`,
    confirmLabel: '删除',
  });
  const isDeleted =
    isSure &&
    patchComic(nodeId, ({ promptTemplates }) => ({
      promptTemplates: promptTemplates.filter(template => template.id !== id),
    }));
  if (isDeleted) comicToast(`已删除模板「${name}」`);
}

interface EditorProps {
  template: ComicPromptTemplate;
  /** Whether the template isn't stored yet. The draft of an unsaved new template reappears in the next new one. */
  isNew: boolean;
  onClose(): void;
}

function TemplateEditor({ template, isNew, onClose }: EditorProps) {
  const { nodeId } = useComicWorkbench();
  const place = `comic-template/${currentProject()?.id}/${isNew ? `${nodeId}/new` : template.id}`;
  const [draft, setDraft, settle] = useDraft(place, template);
  const change = (fields: Partial<ComicPromptTemplate>) => setDraft({ ...draft, ...fields });
  function end() {
    settle();
    onClose();
  }
  return (
    <div className={styles.editor}>
      <div>
        <TextField aria-label="模板名称" value={draft.name} onChange={name => change({ name })} />
        <Select
          aria-label="模板类型"
          value={draft.type}
          options={templateTypes}
          onChange={type => change({ type })}
        />
      </div>
      <TextArea
        rows={7}
        aria-label="模板内容"
        value={draft.content}
        onChange={content => change({ content })}
      />
      <div>
        <Button size="sm" onClick={() => patchComic(nodeId, comic => saveTemplate(comic, draft)) && end()}>
          保存模板
        </Button>
        <Button size="sm" variant="secondary" onClick={end}>
          取消
        </Button>
      </div>
    </div>
  );
}

function TemplateRow({ template, onEdit }: { template: ComicPromptTemplate; onEdit(): void }) {
  const { nodeId } = useComicWorkbench();
  const { name, type, content, enabled } = template;
  return (
    <div className={styles.template} data-enabled={enabled || undefined}>
      <strong>{name}</strong>
      <Chip tone={enabled ? 'brand' : 'default'}>{templateTypeLabel(type)}</Chip>
      <span>
        <Button
          size="sm"
          variant="secondary"
          onClick={() => patchComic(nodeId, comic => toggleTemplate(comic, template))}
        >
          {enabled ? '停用' : '启用'}
        </Button>
        <Button size="sm" variant="ghost" onClick={onEdit}>
          编辑
        </Button>
        <Button size="sm" variant="ghost" onClick={() => void askToDelete(nodeId, template)}>
          删除
        </Button>
      </span>
      <p>{content.slice(0, 100) || '（空内容）'}</p>
    </div>
  );
}

/** Edits the project's own prompt templates, which replace the site's or join them. */
export function TemplateDialog({ onClose }: { onClose(): void }) {
  const templates = useComic(({ promptTemplates }) => promptTemplates);
  const [edited, setEdited] = useState<ComicPromptTemplate>();
  const isNew = edited !== undefined && !templates.some(({ id }) => id === edited.id);
  const editor = edited && (
    <TemplateEditor key={edited.id} template={edited} isNew={isNew} onClose={() => setEdited(undefined)} />
  );
  return (
    <Modal open scrimClosable={!edited} width={640} title="项目提示词模板" onClose={onClose}>
      <div className={styles.templates}>
        <Button size="sm" variant="secondary" iconLeft={<Plus />} onClick={() => setEdited(newTemplate())}>
          新建模板
        </Button>
        {isNew && editor}
        {templates.length === 0 && !edited && (
          <p className="cx-note">未设置项目级模板，将使用默认方案和画风。</p>
        )}
        {templates.map(template =>
          template.id === edited?.id ? (
            <div key={template.id}>{editor}</div>
          ) : (
            <TemplateRow key={template.id} template={template} onEdit={() => setEdited(template)} />
          ),
        )}
      </div>
    </Modal>
  );
}
