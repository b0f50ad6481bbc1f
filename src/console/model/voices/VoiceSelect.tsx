/*
 * Shows the chosen voice in a field and opens a list to search, hear and choose from.
 * `VoiceSelect` holds whether the list is open and wraps `onChange`, so that a choice also closes
 * the list, stops the sample and returns the focus. `VoiceList` holds the search text and derives
 * the rest from it at each render: what was found, its groups and the first match. Keys bubble up
 * to the panel, where Enter takes that match and the arrows move the focus.
 */
import { ChevronDown } from 'lucide-react';
import { Fragment, type KeyboardEvent, type ReactNode, useState } from 'react';
import { SearchInput } from '@/kit/controls/SearchInput';
import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { Popover } from '@/kit/overlays/Popover';
import { Field } from '../controls/fields';
import { PreviewButton } from './PreviewButton';
import type { VoicePreview } from './useVoicePreview';
import { filterVoiceOptions, groupVoiceOptions, type VoiceOption } from './voiceOptions';
import styles from './voices.module.css';

export interface VoiceSelectProps {
  label?: string;
  ariaLabel?: string;
  value: string;
  /** Stands in the closed field while no voice is chosen. */
  placeholder?: string;
  /**
   * Their values serve as React keys and are compared with `value`, so they must differ from each
   * other and from the leading option's.
   */
  options: readonly VoiceOption[];
  onChange(voiceId: string): void;
  searchable?: boolean;
  /** The headers of the list's groups, in order. Left out, the list has none. */
  groupOrder?: readonly string[];
  /**
   * Left out, neither the rows nor the closed field have a preview button.
   */
  preview?: VoicePreview;
  /** Stands first, whatever is searched for. */
  leadingOption?: VoiceOption;
  disabled?: boolean;
  /** Drawn before an option's name. `choose` is missing in the closed field. */
  avatarOf?(option: VoiceOption, choose?: () => void): ReactNode;
}

/**
 * Centres a row in its list: a row 40 high at 400, in a list 240 high, gives 400 - (240 - 40) / 2
 * = 300. As a ref it must stay one and the same function; a new one per render would make React
 * call it again and undo the user's scrolling.
 */
const showInList = (row: HTMLElement | null) => {
  const list = row?.offsetParent;
  if (row && list) list.scrollTop = row.offsetTop - (list.clientHeight - row.offsetHeight) / 2;
};

/** The arrows lead from name to name, and from the search to what it has found, else to the chosen one. */
function walkNames(event: KeyboardEvent<HTMLElement>, isSearching: boolean) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  const names = [...event.currentTarget.querySelectorAll<HTMLElement>(`.${styles.name}`)];
  // It is -1 when the focus is not on a name, as in the search field or on a preview button; the
  // arrow then goes to `start`.
  const index = names.indexOf(event.target as HTMLElement);
  const start = isSearching
    ? event.currentTarget.querySelector<HTMLElement>(`[data-active] .${styles.name}`)
    : (names.find(name => name.ariaPressed === 'true') ?? names[0]);
  // Both ends wrap. With 4 names, down from the last gives 4 % 4 = 0, and up from the first gives
  // -1, which `at` reads as the last.
  const next = index < 0 ? start : names.at((index + step) % names.length);
  next?.focus();
  // Done even when there is nothing to go to, so that an arrow never moves the text cursor or
  // scrolls the list.
  event.preventDefault();
  event.stopPropagation();
}

function VoiceList({ width, ...props }: VoiceSelectProps & { width: number }) {
  const { value, options, onChange, searchable, groupOrder, preview, leadingOption, avatarOf } = props;
  const [query, setQuery] = useState('');
  const found = filterVoiceOptions(options, query);
  // Without an order there is one group with an empty label, for which no header is drawn.
  const groups = groupOrder ? groupVoiceOptions(found, groupOrder) : [{ label: '', options: found }];
  const isSearching = query.trim() !== '';
  /** Enter takes it. */
  const first = isSearching ? groups[0]?.options[0] : undefined;

  // While a search has a match, that match is scrolled into view, otherwise the chosen row. The
  // match is told by identity, so the leading option never counts as one, even with the same
  // value.
  function row(option: VoiceOption) {
    const choose = () => onChange(option.value);
    const isChosen = option.value === value;
    return (
      <div
        key={option.value}
        ref={(first ? option === first : isChosen) ? showInList : undefined}
        className={styles.row}
        data-active={option === first || undefined}
      >
        {option !== leadingOption && avatarOf?.(option, choose)}
        <button type="button" className={styles.name} aria-pressed={isChosen} onClick={choose}>
          <span>
            {option.label}
            {option.desc && <small>{option.desc}</small>}
          </span>
          {option.hint && <small>{option.hint}</small>}
        </button>
        {preview && (
          <span className={styles.previewSlot}>
            <PreviewButton option={option} preview={preview} />
          </span>
        )}
      </div>
    );
  }
  function handleKey(event: KeyboardEvent<HTMLElement>) {
    // These keys belong to an input method: its Enter confirms the characters being typed and must
    // not choose a voice.
    if (isComposingKey(event)) return;
    // Enter counts as "take the first match" only in the search field. On a focused button it has
    // to stay that button's own press.
    if (!first || event.key !== 'Enter' || !isTypingTarget(event.target))
      return walkNames(event, isSearching);
    // The press would go on to the field that gets the focus, and open the list again.
    event.preventDefault();
    onChange(first.value);
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the fields and buttons in it.
    <div
      className={`cx-panel ${styles.panel}`}
      style={{ width }}
      data-searchable={searchable || undefined}
      onKeyDown={handleKey}
    >
      {searchable && (
        <SearchInput
          autoFocus
          size="sm"
          value={query}
          onChange={setQuery}
          placeholder="搜索名称 / 语种 / 性别 / 场景"
        />
      )}
      <div className={styles.list}>
        {leadingOption && row(leadingOption)}
        {found.length === 0 && <p className={styles.header}>无匹配</p>}
        {groups.map(group => (
          <Fragment key={group.label}>
            {group.label && <p className={styles.header}>{group.label}</p>}
            {group.options.map(row)}
          </Fragment>
        ))}
      </div>
    </div>
  );
}

/** A field that opens a list of voices. */
export function VoiceSelect(props: VoiceSelectProps) {
  const { label, ariaLabel = label, value, options, preview, leadingOption, disabled, avatarOf } = props;
  // Kept in state and not in a ref, so that the popover is rendered again with the button once
  // that exists.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [open, setOpen] = useState(false);
  const voice = options.find(option => option.value === value);
  // An id that is neither listed nor the leading option's leaves this undefined, and the field
  // then shows the id itself. The avatar and the preview button go by `voice`, so the leading
  // option has neither in the field.
  const shown = voice ?? (leadingOption?.value === value ? leadingOption : undefined);
  function close() {
    setOpen(false);
    preview?.stop();
  }
  // Replaces the caller's `onChange` inside the list. The focus goes back to the field's button,
  // since the row that had it goes away with the list.
  function choose(voiceId: string) {
    props.onChange(voiceId);
    close();
    anchor?.focus();
  }
  return (
    <Field label={label} disabled={disabled}>
      <div className={styles.trigger}>
        <button
          ref={setAnchor}
          type="button"
          aria-label={ariaLabel}
          aria-expanded={open}
          onClick={() => (open ? close() : setOpen(true))}
        >
          {voice && avatarOf?.(voice)}
          <span className={styles.value}>{shown?.label ?? (value || props.placeholder)}</span>
          <ChevronDown size={14} aria-hidden />
        </button>
        {voice && <PreviewButton option={voice} preview={preview} />}
      </div>
      <Popover open={open} onClose={close} anchorEl={anchor} gap={4}>
        <VoiceList
          {...props}
          onChange={choose}
          width={Math.max(260, anchor?.parentElement?.offsetWidth ?? 0)}
        />
      </Popover>
    </Field>
  );
}
