import { Hash, Phone } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Navigate } from 'react-router';
import { isAllowListedAccount } from '../core/allowList';
import { AuthStore } from '../core/session';
import { Tabs } from '../core/ui';
import { CallAPhonePanel } from './call';
import {
  begunWork,
  CorrectRequirementsScreen,
  GetANumberWizard,
  keepWork,
  MyNumbersList,
  NumberSettings,
} from './ownNumbers';
import './PhoneNumbersScreen.css';

const TABS = [
  { value: 'call', Icon: Phone },
  { value: 'mine', Icon: Hash },
] as const;
const PANEL_ID = 'phone-numbers-panel';

type View = { kind: 'list' | 'wizard' } | { kind: 'settings' | 'correction'; id: number };
const LIST: View = { kind: 'list' };

/** Where the person had begun something before they looked at something else. */
function begunView(): View {
  const { order, correction } = begunWork();
  if (order) return { kind: 'wizard' };
  return correction ? { kind: 'correction', id: correction.numberId } : LIST;
}

/** Calls to ordinary telephones, and the account's own numbers. */
export function PhoneNumbersScreen() {
  const { t } = useTranslation();
  const userId = AuthStore((state) => state.user?.id);
  const [view, setView] = useState(begunView);
  const [tab, setTab] = useState<'call' | 'mine'>(view === LIST ? 'call' : 'mine');
  /** A call or an order is under way, which leaving would break off. */
  const [isBusy, setIsBusy] = useState(false);
  if (!isAllowListedAccount(userId)) return <Navigate to="/" replace />;
  return (
    <div className="phone-numbers">
      <header>
        <h1>{t('phoneNumbers.title')}</h1>
        <p>{t('phoneNumbers.intro')}</p>
      </header>
      <Tabs
        label={t('phoneNumbers.title')}
        options={TABS.map(({ value, Icon }) => ({
          value,
          label: (
            <>
              <Icon size={14} aria-hidden />
              {t(`phoneNumbers.tabs.${value}`)}
            </>
          ),
        }))}
        value={tab}
        disabled={isBusy}
        panelId={PANEL_ID}
        onChange={(chosen) => {
          setTab(chosen);
          setView(begunView());
        }}
      />
      <div id={PANEL_ID} role="tabpanel" aria-label={t(`phoneNumbers.tabs.${tab}`)}>
        {tab === 'call' ? (
          <CallAPhonePanel
            onBusyChange={setIsBusy}
            onGetANumber={() => {
              setTab('mine');
              setView({ kind: 'wizard' });
            }}
          />
        ) : (
          <MyNumbers view={view} setView={setView} onBusyChange={setIsBusy} />
        )}
      </div>
    </div>
  );
}

interface MyNumbersProps {
  view: View;
  setView: (view: View) => void;
  onBusyChange: (isBusy: boolean) => void;
}

function MyNumbers({ view, setView, onBusyChange }: MyNumbersProps) {
  const showList = () => {
    // Who goes back gives up what was begun.
    keepWork({ order: undefined, correction: undefined });
    setView(LIST);
  };
  const correct = (id: number) => setView({ kind: 'correction', id });
  switch (view.kind) {
    case 'wizard':
      return <GetANumberWizard onClose={showList} onBusyChange={onBusyChange} />;
    case 'settings':
      return <NumberSettings numberId={view.id} onBack={showList} onCorrect={correct} />;
    case 'correction':
      return <CorrectRequirementsScreen numberId={view.id} onBack={showList} />;
    default:
      return (
        <MyNumbersList
          onGetNumber={() => setView({ kind: 'wizard' })}
          onOpen={(id) => setView({ kind: 'settings', id })}
          onCorrect={correct}
        />
      );
  }
}
