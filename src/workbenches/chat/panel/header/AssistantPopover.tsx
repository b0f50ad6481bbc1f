import { Ban } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { PointerMenu, usePointerMenu } from '@/kit/overlays/PointerMenu';
import type { ChatAssistant } from '@/storage/conversations/records';
import {
  addPresetAssistant,
  deleteCustomAssistant,
  duplicateAssistant,
  newAssistant,
} from '../../conversation/assistants';
import { useChatController } from '../../conversation/chatStore';
import { selectAssistant } from '../../conversation/conversations';
import { presetAssistants } from '../../conversation/presetAssistants';
import { AssistantIcon } from '../../thread/AssistantIcon';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import styles from '../popover.module.css';

interface AssistantRowProps {
  icon: ReactNode;
  name: string;
  description: string;
  isCurrent: boolean;
  onClick(): void;
  onContextMenu?(event: MouseEvent): void;
}

const AssistantRow = ({ icon, name, description, isCurrent, ...handlers }: AssistantRowProps) => (
  <div className={styles.row}>
    <button type="button" aria-current={isCurrent} {...handlers}>
      <i>{icon}</i>
      <span>
        <b>{name}</b>
        <small>{description}</small>
      </span>
    </button>
  </div>
);

interface AssistantsProps {
  onClose(): void;
  /** Opens the editor for an assistant. */
  onEdit(assistant: ChatAssistant): void;
}

function Assistants({ onClose, onEdit }: AssistantsProps) {
  const stored = useChatController(state => state.customAssistants);
  const currentId = useChatController(state => state.currentAssistant?.id);
  const [pointed, setPointed] = useState<ChatAssistant>();
  const menu = usePointerMenu();

  const isPreset = (id: string) => presetAssistants.some(preset => preset.id === id);
  const own = stored.filter(({ id }) => !isPreset(id));
  const presets = presetAssistants.map(preset => ({
    preset,
    picked: stored.find(({ id }) => id === preset.id),
  }));

  function choose(select: () => Promise<unknown>) {
    void select();
    onClose();
  }
  const rowOf = (assistant: ChatAssistant, isStored: boolean) => (
    <AssistantRow
      key={assistant.id}
      icon={<AssistantIcon icon={assistant.icon} />}
      name={assistant.name}
      description={assistant.description}
      isCurrent={assistant.id === currentId}
      onClick={() => choose(() => (isStored ? selectAssistant(assistant) : addPresetAssistant(assistant)))}
      onContextMenu={event => {
        if (!isStored) return;
        setPointed(assistant);
        menu.open(event);
      }}
    />
  );
  const edit = (assistant: ChatAssistant) => {
    onClose();
    onEdit(assistant);
  };
  return (
    <>
      <h3>助手 · SYSTEM PROMPT</h3>
      <div className={styles.list}>
        <AssistantRow
          icon={<Ban size={16} />}
          name="无助手"
          description="纯净能力直连"
          isCurrent={currentId === undefined}
          onClick={() => choose(() => selectAssistant(null))}
        />
        <hr />
        {presets.map(({ preset, picked }) => rowOf(picked ?? preset, picked !== undefined))}
        {own.length > 0 && <hr />}
        {own.map(assistant => rowOf(assistant, true))}
        <hr />
        <Button size="sm" variant="ghost" onClick={() => edit(newAssistant())}>
          + 新建助手
        </Button>
      </div>
      <footer>右键助手：编辑 / 复制 / 删除（连带其会话）</footer>
      {pointed && (
        <PointerMenu
          at={menu.at}
          onClose={menu.onClose}
          aria-label={pointed.name}
          items={[
            { key: 'edit', label: '编辑', onSelect: () => edit(pointed) },
            { key: 'copy', label: '复制', onSelect: () => choose(() => duplicateAssistant(pointed)) },
            {
              key: 'delete',
              label: '删除',
              danger: true,
              onSelect: () => choose(() => deleteCustomAssistant(pointed.id)),
            },
          ]}
        />
      )}
    </>
  );
}

export function AssistantPopover({ onEdit, ...anchor }: PopoverAnchor & Pick<AssistantsProps, 'onEdit'>) {
  return (
    <ChatPopover {...anchor} label="助手">
      <Assistants onClose={anchor.onClose} onEdit={onEdit} />
    </ChatPopover>
  );
}
