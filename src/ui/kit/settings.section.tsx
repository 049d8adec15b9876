/*
 * Lays out settings rows in three groups, covering long titles and values, busy, danger and
 * coming-soon rows, and rows with a control at their end. Two signals hold what can be changed
 * here, one switch and the chosen tab. Rendering reads them, so a change draws the rows anew,
 * while the row taps lead to an empty function.
 */
import { signal } from '@preact/signals';
import { ToggleSwitch } from '../inputs/switches.tsx';
import { NoticeBanner } from '../layers/messages.tsx';
import { icons } from '../look/icons.tsx';
import {
  LanguageBox,
  SettingsActionButton,
  SettingsGroup,
  SettingsNavRow,
  SettingsRow,
  TagPickerModeTabs,
} from '../pages/settings-rows.tsx';
import { longText, nothing } from './sample.tsx';

export const title = 'Settings rows';

/**
 * Kept outside the component, so the setting outlasts an unmount. It also picks the text of its
 * row: true gives 仅自己, false gives 所有人可见.
 */
const on = signal(true);
const mode = signal('initials');
/**
 * Stores the value that the switch reports instead of flipping the old one, so a repeated report
 * does no harm.
 */
const toggle = (value: boolean) => {
  on.value = value;
};

export default function Settings() {
  // The negative margin widens the box by 16px on either side and the padding takes 12px back, so
  // the groups begin 4px outside the normal edge.
  return (
    <div
      style={{
        display: 'grid',
        gap: '12px',
        padding: '12px',
        margin: '0 -16px',
        background: 'var(--fill-quiet)',
      }}
    >
      <SettingsGroup>
        <SettingsNavRow icon={icons.person} title="个人资料" onTap={nothing} />
        <SettingsNavRow icon={icons.gear} title="通用设置" value="简体中文" onTap={nothing} />
        <SettingsNavRow icon={icons.info} title="关于 Tavlo" value={longText} onTap={nothing} />
        <SettingsNavRow icon={icons.info} title={longText} value="v1.01.11" onTap={nothing} />
      </SettingsGroup>
      <SettingsGroup>
        <SettingsNavRow title="退出登录" centred onTap={nothing} />
      </SettingsGroup>
      <SettingsGroup>
        <SettingsRow title="昵称" value="小白" strongValue chevron onTap={nothing} />
        <SettingsRow title="简介" value="未填写" strongValue placeholderValue chevron onTap={nothing} />
        <SettingsRow title="活动城市" value={longText} strongValue chevron onTap={nothing} />
        <SettingsRow title={longText} value="所有人可见" onTap={nothing} />
        <SettingsRow title="头像" busy chevron onTap={nothing} />
        <SettingsRow title="主页封面" value="最近的作品" comingSoon chevron onTap={nothing} />
        <SettingsRow
          title="收藏"
          value={on.value ? '仅自己' : '所有人可见'}
          strongValue
          trailing={<ToggleSwitch value={on.value} onChange={toggle} />}
        />
        <SettingsRow title="允许训练" noDivider trailing={<ToggleSwitch value={false} />} />
        <div style={{ padding: '0 16px 14px' }}>
          <NoticeBanner message="关闭后，你的图片不再进入新的训练。" />
        </div>
        <SettingsRow title="浏览历史" trailing={<SettingsActionButton label="清空历史" onTap={nothing} />} />
        <SettingsRow title="图片缓存" value="12.3 MB" trailing={<SettingsActionButton label="清理" />} />
        <SettingsRow
          title="选标签方式"
          trailing={
            <TagPickerModeTabs
              value={mode.value}
              onSelect={(value) => {
                // The tabs draw the mode they are given, so the choice has to be written back to
                // show.
                mode.value = value;
              }}
            />
          }
        />
        <SettingsRow title="语言" trailing={<LanguageBox label="简体中文" onTap={nothing} />} />
        <SettingsRow title="注销账号" danger chevron onTap={nothing} />
      </SettingsGroup>
    </div>
  );
}
