import { X } from 'lucide-react';
import { useState } from 'react';
import type { PromptOption } from '@/generation/prompt/records';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Modal } from '@/kit/overlays/Modal';
import { PresetMenu } from './PresetMenu';
import styles from './paramSettings.module.css';
import {
  filmFilters,
  type ParamPreset,
  type ParamSettings,
  paramPresets,
  setParam,
  styleOptions,
  viewAngles,
  viewModes,
} from './params';
import { SavePresetDialog } from './SavePresetDialog';

interface ParamSettingsPanelProps {
  currentParams?: ParamSettings;
  onApply(params: ParamSettings): void;
  onClose(): void;
}

const pages = {
  filmFilter: { label: '胶片滤镜', title: '胶片滤镜' },
  style: { label: '风格库', title: '风格库' },
  view: { label: '视图', title: '视图设置' },
};

type Page = keyof typeof pages;

interface OptionGridProps {
  label: string;
  options: readonly Pick<PromptOption, 'id' | 'name'>[];
  chosen: string;
  columns?: number;
  onChoose(id: string): void;
}

const OptionGrid = ({ label, options, chosen, columns = 3, onChoose }: OptionGridProps) => (
  <fieldset className={styles.grid} style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}>
    <legend>{label}</legend>
    {options.map(({ id, name }) => (
      <button
        key={id}
        type="button"
        className="cx-choice"
        aria-pressed={id === chosen}
        onClick={() => onChoose(id)}
      >
        {name}
      </button>
    ))}
  </fieldset>
);

const angleOptions = viewAngles.map(({ name }, index) => ({ id: String(index), name }));

/** Chooses a film filter, a style and a view. "应用设置" applies them. */
export function ParamSettingsPanel({ currentParams = {}, onApply, onClose }: ParamSettingsPanelProps) {
  const [params, setParams] = useState(currentParams);
  const [presets, setPresets] = useState(paramPresets.read);
  const [page, setPage] = useState<Page>('filmFilter');
  const [isSaving, setSaving] = useState(false);

  const toggle = (key: 'filmFilter' | 'style') => (id: string) =>
    setParams(setParam(params, key, id === params[key] ? '' : id));

  function chooseViewMode(id: string) {
    const next = setParam(params, 'viewMode', id);
    setParams(id ? next : setParam(next, 'viewAngle', undefined));
  }

  function writePresets(next: ParamPreset[]): boolean {
    const isStored = paramPresets.write(next);
    setPresets(next);
    return isStored;
  }
  const savePreset = (name: string) =>
    writePresets([...paramPresets.read(), { id: String(Date.now()), name, params: { ...params } }]);

  function apply() {
    onApply(params);
    onClose();
  }

  function lookGrid(key: 'filmFilter' | 'style', options: readonly PromptOption[], columns: number) {
    const chosen = options.find(({ id }) => id === (params[key] ?? ''));
    return (
      <>
        <OptionGrid
          label={pages[key].label}
          options={options}
          chosen={params[key] ?? ''}
          columns={columns}
          onChoose={toggle(key)}
        />
        {chosen?.description && <p className="cx-second">{chosen.description}</p>}
      </>
    );
  }

  return (
    <Modal open width={820} height={600} classNames={{ body: styles.body }} onClose={onClose}>
      <aside className={styles.side}>
        <h2>参数设置</h2>
        <PresetMenu
          presets={presets}
          onChoose={preset => setParams(preset.params)}
          onRemove={({ id }) => writePresets(paramPresets.read().filter(other => other.id !== id))}
        />
        <nav>
          {(Object.keys(pages) as Page[]).map(id => (
            <button
              key={id}
              type="button"
              aria-current={id === page ? 'page' : undefined}
              onClick={() => setPage(id)}
            >
              {pages[id].label}
            </button>
          ))}
        </nav>
        <Button size="sm" variant="secondary" onClick={() => setSaving(true)}>
          保存预设
        </Button>
        <Button size="sm" variant="ghost" onClick={() => setParams({})}>
          重置所有
        </Button>
      </aside>
      <section className={styles.page} aria-label={pages[page].title}>
        <header>
          <h3>{pages[page].title}</h3>
          <IconButton label="关闭" title="关闭" onClick={onClose}>
            <X size={16} />
          </IconButton>
        </header>
        <div className={styles.options}>
          {page === 'filmFilter' && lookGrid('filmFilter', filmFilters, 3)}
          {page === 'style' && lookGrid('style', styleOptions, 2)}
          {page === 'view' && (
            <>
              <OptionGrid
                label="视图模式"
                options={viewModes}
                chosen={params.viewMode ?? ''}
                onChoose={chooseViewMode}
              />
              {!params.viewMode && (
                <OptionGrid
                  label="视图角度"
                  options={angleOptions}
                  chosen={String(params.viewAngle)}
                  onChoose={id =>
                    setParams(
                      setParam(params, 'viewAngle', Number(id) === params.viewAngle ? -1 : Number(id)),
                    )
                  }
                />
              )}
            </>
          )}
        </div>
        <footer>
          <Button onClick={apply}>应用设置</Button>
        </footer>
      </section>
      {isSaving && <SavePresetDialog onSave={savePreset} onClose={() => setSaving(false)} />}
    </Modal>
  );
}
