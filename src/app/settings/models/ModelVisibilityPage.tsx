/*
 * Lets the user choose which models are shown, listed by mode with a search over them. The page
 * stores the hidden ids, not the visible ones, so a model missing from that list counts as shown.
 * Changes are written to the shared setting, and the page learns of them through its subscription,
 * like any other listener. The checkbox, the group switch and the group button all go through
 * `show`.
 */
import { useEffect, useState } from 'react';
import { containsQuery } from '@/common/texts';
import { apiProviderOptions, modeOptions } from '@/generation/catalogue/choices';
import { getPatchHiddenModelIds } from '@/generation/catalogue/groups/currentGroups';
import { subscribeModelVisibility, writeUserHiddenModelIds } from '@/generation/catalogue/groups/visibility';
import { type CatalogModel, modelCatalog } from '@/generation/catalogue/modelCatalog';
import { readUserHiddenModelIds } from '@/generation/catalogue/settings/savedSettings';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { SearchInput } from '@/kit/controls/SearchInput';
import { Switch } from '@/kit/controls/Switch';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import { Section } from '../pieces';
import shared from '../settings.module.css';
import styles from './models.module.css';

/**
 * Serves as sort key and search text. A model with providers a and b gives 'a,b', one without any
 * gives 'unknown'.
 */
const providerIds = ({ providers }: CatalogModel) => Object.keys(providers).join(',') || 'unknown';

/**
 * A provider that has no entry among the options appears under its bare id.
 */
const providerLabels = ({ providers }: CatalogModel) =>
  Object.keys(providers)
    .map(id => apiProviderOptions.find(option => option.id === id)?.name ?? id)
    .join(' + ') || '未知';

/** The models that the user may show or hide: all but those that the back end hides. */
function manageableModels(): CatalogModel[] {
  const withdrawn = new Set(getPatchHiddenModelIds());
  // `filter` returns a new array, so the sort leaves the order of the catalogue itself alone.
  // Models are ordered by provider ids first and by name within equal ones.
  return modelCatalog
    .filter(({ id }) => !withdrawn.has(id))
    .sort(
      (one, other) =>
        providerIds(one).localeCompare(providerIds(other)) || one.name.localeCompare(other.name),
    );
}

export function ModelVisibilityPage() {
  // Worked out once per mount, as the initial state; later renders reuse the same list.
  const [models] = useState(manageableModels);
  const [hiddenIds, setHiddenIds] = useState(readUserHiddenModelIds);
  const [search, setSearch] = useState('');
  // The function that the subscription returns is the effect's cleanup. `setHiddenIds` is called
  // nowhere else, so without this subscription the boxes would not follow a click.
  useEffect(() => subscribeModelVisibility(setHiddenIds), []);

  const isShown = ({ id }: CatalogModel) => !hiddenIds.includes(id);
  function show(chosen: readonly CatalogModel[], isVisible: boolean) {
    const ids = chosen.map(({ id }) => id);
    // The chosen ids are taken out first and put back only for hiding, so no id appears twice.
    // With a and b hidden, hiding b and c gives a, b, c; showing b and c gives a.
    writeUserHiddenModelIds([...hiddenIds.filter(id => !ids.includes(id)), ...(isVisible ? [] : ids)]);
  }
  // Both buttons of the title do the same and differ in the toast. The whole list is emptied,
  // including hidden ids that are not on the page or don't match the search.
  const showAll = (done: string) => () => {
    writeUserHiddenModelIds([]);
    toast.success(done);
  };
  // Matches provider ids, not the provider names that the rows display.
  const found = models.filter(model => containsQuery([model.name, model.id, providerIds(model)], search));

  // The count covers all manageable models, whatever the search has narrowed the rows to.
  const title = (
    <>
      模型显示管理
      <span className={shared.note}>
        当前显示 {models.filter(isShown).length} / {models.length}
      </span>
      <Button size="sm" variant="secondary" className={shared.end} onClick={showAll('已全部显示')}>
        全部显示
      </Button>
      <Button size="sm" variant="ghost" onClick={showAll('已恢复默认')}>
        恢复默认
      </Button>
    </>
  );
  return (
    <Section title={title}>
      <SearchInput placeholder="搜索模型名 / ID / Provider" value={search} onChange={setSearch} />
      <div>
        {found.length === 0 && <EmptyState size="sm" title="没有匹配到模型" />}
        {modeOptions.map(({ id: mode, name }) => {
          // Built from the search results, so the group's count, button and switch concern only
          // the matching models. If 2 of 10 match, switching the group off hides those 2.
          const group = found.filter(model => model.mode === mode);
          // Leaves out the heading of a mode without matches, whose switch would otherwise be on,
          // since `every` is true for an empty group.
          if (group.length === 0) return null;
          // The switch is on only when every listed model of the group is shown. With one of five
          // hidden it is off, and turning it on shows all five.
          return (
            <div key={mode} className={styles.group}>
              <h4 className={`cx-row ${shared.heading} ${styles.head}`}>
                {name}（{group.length}）
                <button
                  type="button"
                  className={`${shared.textButton} ${shared.end}`}
                  onClick={() => show(group, true)}
                >
                  本组全显
                </button>
                <Switch
                  ariaLabel={`显示全部${name}模型`}
                  checked={group.every(isShown)}
                  onChange={isOn => show(group, isOn)}
                />
              </h4>
              {group.map(model => (
                <Checkbox
                  key={model.id}
                  checked={isShown(model)}
                  onChange={isOn => show([model], isOn)}
                  label={<ModelLabel model={model} />}
                />
              ))}
            </div>
          );
        })}
      </div>
    </Section>
  );
}

function ModelLabel({ model }: { model: CatalogModel }) {
  return (
    <span className={styles.model}>
      {model.name}
      <small className={shared.note}>
        {providerLabels(model)} · <code>{model.id}</code>
      </small>
    </span>
  );
}
