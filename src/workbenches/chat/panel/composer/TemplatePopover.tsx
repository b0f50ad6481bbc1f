import { Trash2 } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { useDraft } from '@/kit/drafts';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import { DeleteDialog } from '../DeleteDialog';
import styles from '../popover.module.css';
import {
  groupTemplates,
  loadCustomTemplates,
  newTemplate,
  type PromptTemplate,
  saveCustomTemplates,
} from './templates';
import { focusComposer } from './typing';

const focusFirst = (list: HTMLElement | null) => list?.querySelector('button')?.focus();

/**
 * Passes typed keys to the composer. The first template has the focus, so that Enter takes it, but the user may want to
 * go on writing.
 */
function goOnTyping({ key, ctrlKey, metaKey, target }: KeyboardEvent) {
  const isSign = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey;
  if (isSign && !isTypingTarget(target)) focusComposer();
}

interface TemplatesProps {
  /** The composer's text. */
  currentInput: string;
  onInsert(prompt: string): void;
}

function SaveDialog({ onSave, onClose }: { onSave(title: string): void; onClose(): void }) {
  const [title, setTitle, settle] = useDraft('chat-template', '');
  function end() {
    settle();
    onClose();
  }
  function save() {
    if (!title.trim()) return;
    onSave(title);
    end();
  }
  const footer = (
    <>
      <Button variant="secondary" onClick={end}>
        取消
      </Button>
      <Button disabled={!title.trim()} onClick={save}>
        保存
      </Button>
    </>
  );
  return (
    <Modal open width={360} title="保存为模板" footer={footer} onClose={onClose}>
      <TextField
        autoFocus
        aria-label="模板标题"
        placeholder="模板标题"
        value={title}
        onChange={setTitle}
        onKeyDown={event => {
          if (event.key !== 'Enter' || isComposingKey(event)) return;
          event.preventDefault();
          save();
        }}
      />
    </Modal>
  );
}

function Templates({ currentInput, onInsert }: TemplatesProps) {
  const [own, setOwn] = useState(loadCustomTemplates);
  const [deleted, setDeleted] = useState<PromptTemplate>();
  const [isSaving, setSaving] = useState(false);

  function change(templates: PromptTemplate[]): boolean {
    setOwn(templates);
    return saveCustomTemplates(templates);
  }
  function save(title: string) {
    const template = newTemplate(title, currentInput);
    const isStored = change([...loadCustomTemplates(), template]);
    if (isStored) toast.success(`已保存为模板「${template.title}」`);
    else toast.error('模板保存失败：本机存储空间不足，关闭窗口后会丢失');
  }
  const hasInput = currentInput.trim() !== '';
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the buttons in it. */}
      <div ref={focusFirst} className={styles.list} onKeyDown={goOnTyping}>
        {groupTemplates(own).map(([category, templates]) => (
          <section key={category} aria-label={category}>
            <h3>{category}</h3>
            {templates.map(template => (
              <div key={template.id} className={styles.row}>
                <button type="button" title={template.prompt} onClick={() => onInsert(template.prompt)}>
                  <span>{template.title}</span>
                </button>
                {template.isCustom && (
                  <IconButton size="sm" label="删除模板" onClick={() => setDeleted(template)}>
                    <Trash2 size={12} />
                  </IconButton>
                )}
              </div>
            ))}
          </section>
        ))}
      </div>
      <footer>
        <Button
          size="sm"
          variant="ghost"
          disabled={!hasInput}
          title={hasInput ? '把当前输入框内容保存为模板' : '输入框为空，无内容可保存'}
          onClick={() => setSaving(true)}
        >
          + 保存当前输入为模板
        </Button>
      </footer>
      {deleted && (
        <DeleteDialog
          title="删除模板"
          question={`确定要删除模板「${deleted.title}」吗？`}
          onDelete={() => change(loadCustomTemplates().filter(({ id }) => id !== deleted.id))}
          onClose={() => setDeleted(undefined)}
        />
      )}
      {isSaving && <SaveDialog onSave={save} onClose={() => setSaving(false)} />}
    </>
  );
}

/** Offers prompt templates: the built-in ones and the user's own. */
export function TemplatePopover({ currentInput, onInsert, ...anchor }: PopoverAnchor & TemplatesProps) {
  return (
    <ChatPopover {...anchor} label="提示词模板" placement="top">
      <Templates
        currentInput={currentInput}
        onInsert={prompt => {
          anchor.onClose();
          onInsert(prompt);
        }}
      />
    </ChatPopover>
  );
}
