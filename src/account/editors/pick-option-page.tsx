import { pushPage } from '../../ui/layers/layers.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { SettingsGroup, SettingsNavRow } from '../../ui/pages/settings-rows.tsx';

/** A page of many options; gives the key of the one that was tapped. */
export const pickOptionPage = (
  title: string,
  options: ReadonlyMap<string, string>,
): Promise<string | undefined> =>
  pushPage<string>(
    (close) => (
      <FeaturePage title={title} onBack={() => close()} quiet>
        <MiniAppPageBody>
          <SettingsGroup>
            {[...options].map(([key, label]) => (
              <SettingsNavRow key={key} title={label} testId={`list-${key}`} onTap={() => close(key)} />
            ))}
          </SettingsGroup>
        </MiniAppPageBody>
      </FeaturePage>
    ),
    { label: title },
  );
