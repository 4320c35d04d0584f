/*
 * Lets the person follow the theme of the system or choose dark or light by hand. State and
 * changes come from useTheme. While the system's theme is followed, the second row is dimmed and
 * its switch disabled, yet it still shows which theme holds.
 */
import { Moon, Sun, SunMoon } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Card, SettingRow, Switch, useTheme } from '../../core/ui';

export function AppearanceCard() {
  const { t } = useTranslation();
  const { themeMode, isSystemTheme, setIsSystemTheme, toggleTheme } = useTheme();
  const isDark = themeMode === 'dark';
  // Capitalised because JSX takes a lower-case name for an HTML element, not for a variable.
  const Icon = isDark ? Moon : Sun;
  return (
    <Card heading={t('account.appearance')}>
      <SettingRow
        icon={<SunMoon size={18} />}
        label={t('account.theme.useSystemTheme')}
        control={<Switch checked={isSystemTheme} onChange={setIsSystemTheme} />}
      />
      <SettingRow
        icon={<Icon size={18} />}
        label={
          <span className={isSystemTheme ? 'account-dimmed' : undefined}>
            {t(isDark ? 'account.theme.darkMode' : 'account.theme.lightMode')}
          </span>
        }
        control={
          <Switch
            // The row is named after what holds, and the switch after what it does.
            label={t('account.theme.darkMode')}
            checked={isDark}
            disabled={isSystemTheme}
            onChange={toggleTheme}
          />
        }
      />
    </Card>
  );
}
