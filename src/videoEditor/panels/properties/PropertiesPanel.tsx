import { Lock, SlidersHorizontal } from 'lucide-react';
import type { ComponentProps } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { takeFocus } from '@/kit/keys';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { EmptyState } from '@/kit/status/EmptyState';
import { isOnLockedTrack } from '../../actions/editableSelection';
import { useEditor } from '../../core/hooks/useEditor';
import { useElementSelection } from '../../core/hooks/useElementSelection';
import { useTransitionSelection } from '../../core/hooks/useTransitionSelection';
import type { ElementRef } from '../../model/elements';
import { displayedElement } from './params/useElementPreviewEdit';
import styles from './properties.module.css';
import { usePropertiesTabStore } from './propertiesTabStore';
import { buildPropertyTabs } from './propertyTabs';
import { TabHeader } from './TabHeader';
import { TransitionProperties } from './TransitionProperties';

/** The right panel: what can be edited of whatever is selected on the timeline. */
export function PropertiesPanel() {
  const { selectedElements } = useElementSelection();
  const { selectedTransition } = useTransitionSelection();
  const [only] = selectedElements;
  const target = only ?? selectedTransition;
  const isLocked = useEditor(editor => Boolean(target && isOnLockedTrack(editor, target)));

  if (selectedElements.length > 1) {
    return (
      <div className={styles.panel}>
        <p className={styles.centred}>已选中 {selectedElements.length} 个元素</p>
      </div>
    );
  }
  if (isLocked) return <Placeholder icon={<Lock />} title="轨道已锁定" hint="解锁轨道后，即可编辑其属性" />;
  if (only) return <ElementProperties {...only} />;
  if (!selectedTransition)
    return (
      <Placeholder icon={<SlidersHorizontal />} title="暂无内容" hint="点击时间线上的元素，即可编辑其属性" />
    );
  return (
    <div className={styles.panel}>
      <div className={styles.content}>
        <TabHeader title="转场" />
        <TransitionProperties key={selectedTransition.transitionId} selected={selectedTransition} />
      </div>
    </div>
  );
}

function Placeholder(props: ComponentProps<typeof EmptyState>) {
  return (
    <div className={styles.panel}>
      <EmptyState className={styles.centred} {...props} />
    </div>
  );
}

function typeWords(content: HTMLElement | null) {
  const field = content?.querySelector('textarea');
  if (!field) return;
  takeFocus(field);
  // Until something is typed, undo takes the title away again.
  field.dataset.untyped = '';
  field.addEventListener('input', () => delete field.dataset.untyped, { once: true });
  usePropertiesTabStore.setState({ newTextId: undefined });
}

function ElementProperties(ref: ElementRef) {
  const element = useEditor(editor => displayedElement(editor, ref));
  const mediaAssets = useEditor(editor => editor.media.getAssets());
  const { activeTabPerType, newTextId, setActiveTab } = usePropertiesTabStore();
  if (!element) return null;

  const { tabs, defaultTab } = buildPropertyTabs({ element, mediaAssets });
  const find = (wanted?: string) => tabs.find(({ id }) => id === wanted);
  const active = find(activeTabPerType[element.type]) ?? find(defaultTab) ?? tabs[0];
  if (!active) return null;
  return (
    <div className={styles.panel}>
      <nav aria-label="属性分类" className={styles.rail}>
        {tabs.map(({ id, label, icon: Icon }) => (
          <Tooltip key={id} content={label} placement="right" delay={0}>
            <IconButton
              size="lg"
              label={label}
              active={id === active.id}
              aria-pressed={id === active.id}
              onClick={() => setActiveTab({ elementType: element.type, tabId: id })}
            >
              <Icon />
            </IconButton>
          </Tooltip>
        ))}
      </nav>
      {/* Keyed, so that an edit that is under way ends on its own element and never passes to the next one. */}
      <div
        key={`${element.id} ${active.id}`}
        ref={element.id === newTextId ? typeWords : undefined}
        className={styles.content}
      >
        {active.content(ref.trackId)}
      </div>
    </div>
  );
}
