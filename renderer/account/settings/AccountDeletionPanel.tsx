/*
 * Takes the person through deleting the account as a small state machine: one Phase value decides
 * what the open panel shows, and content draws it. A password goes straight to the request, while
 * Google first asks for a typed word and then for a sign-in in the browser. Both routes end in
 * takeAnswer, which moves on to the mail notice or to a refusal. Closing the panel keeps a
 * deletion that was already asked for in closedPhase, so that it can still be taken back on
 * reopening.
 */
import { Trash2 } from 'lucide-react';
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { AuthStore, GoogleSignIn } from '../../core/session';
import { cachedDateTimeFormat } from '../../core/times';
import { Button, Card, Input, SettingRow, useFocusReturn } from '../../core/ui';
import {
  cancelAccountDeletion,
  type DeletionAnswer,
  type DeletionRefusal,
  getAccountDeletion,
  requestAccountDeletion,
  signInMethodsOf,
} from './accountDeletion';
import './AccountDeletionPanel.css';

/**
 * Each phase carries just the data its view needs, so hours can't be read without a sent mail, nor
 * a reason without a refusal. Every phase other than cerrado counts as open.
 */
type Phase =
  | { fase: 'cerrado' | 'preguntando' | 'la-palabra' }
  | { fase: 'pidiendo'; con: 'contrasena' | 'google' }
  | { fase: 'correo-enviado'; horas: number }
  | { fase: 'pendiente'; caducaEl?: string }
  | { fase: 'no'; motivo: DeletionRefusal; mensaje?: string };

const CLOSED: Phase = { fase: 'cerrado' };
const ASKING: Phase = { fase: 'preguntando' };
/** After these the same may work another time. */
const RETRIABLE: DeletionRefusal[] = ['BAD_PASSWORD', 'BAD_GOOGLE_TOKEN', 'MAIL_FAILED', 'FAILED'];

/** Deleting the account: asked for here, confirmed by mail, and taken back until then. */
export function AccountDeletionPanel() {
  const { t } = useTranslation();
  const [phase, setPhase] = useState<Phase>(CLOSED);
  const [password, setPassword] = useState('');
  // Counts the attempts with Google. Starting one or closing the panel raises it, so an older
  // attempt sees that its number is no longer the latest. It is a ref because the waiting function
  // must read the present value, not that of its own render.
  const latestAttempt = useRef(0);
  /** What a closed panel opens with: a deletion under way can be taken back. */
  const closedPhase = useRef(ASKING);
  const isOpen = phase.fase !== 'cerrado';

  useEffect(() => {
    getAccountDeletion().then((deletion) => {
      // Setting this phase also opens the panel, so a deletion under way is seen without a press.
      // When none is pending the panel stays as it is.
      if (deletion?.pendiente) setPhase({ fase: 'pendiente', caducaEl: deletion.caducaEl });
    });
  }, []);

  function collapse() {
    // Who comes back from the browser after this has changed their mind.
    latestAttempt.current += 1;
    // Only a deletion already asked for is remembered. Closing from the word, a running request or
    // a refusal makes the next opening start at the question.
    const isAskedFor = phase.fase === 'correo-enviado' || phase.fase === 'pendiente';
    closedPhase.current = isAskedFor ? phase : ASKING;
    setPhase(CLOSED);
  }

  function takeAnswer(answer: DeletionAnswer) {
    if (answer.pedido) {
      // The password is forgotten once the request is accepted. After a refusal it stays, so a
      // retry finds the field as it was left.
      setPassword('');
      setPhase({ fase: 'correo-enviado', horas: answer.horasQueDura });
    } else {
      setPhase({ fase: 'no', motivo: answer.motivo, mensaje: answer.mensaje });
    }
  }

  async function askWithPassword() {
    // An empty password is never sent, even if the form is submitted without the button.
    if (!password) return;
    setPhase({ fase: 'pidiendo', con: 'contrasena' });
    takeAnswer(await requestAccountDeletion({ password }));
  }

  async function askWithGoogle() {
    latestAttempt.current += 1;
    // This number is kept across the wait for the browser. If the attempt starts as 3 and the
    // panel is closed meanwhile, the counter stands at 4 and the result is dropped.
    const thisAttempt = latestAttempt.current;
    setPhase({ fase: 'pidiendo', con: 'google' });
    const backPage = { titulo: t('google.backTitle'), cuerpo: t('google.backBody') };
    // A rejection is turned into the same shape as an ordinary failure, so the lines below have
    // one kind of result to tell apart.
    const identity = await GoogleSignIn(backPage).catch((error) => {
      logger.auth.error('[Borrado] Se rompió la confirmación con Google:', error);
      return { tipo: 'fallo' } as const;
    });
    // This comes before the deletion is requested, not after: an identity that arrives once the
    // panel was closed must not ask for anything.
    if (thisAttempt !== latestAttempt.current) return;
    // Giving up in the browser is no error and leads back to the question. A failure shows the
    // refusal for Google, and only an identity goes on to the service.
    if (identity.tipo === 'cancelado') setPhase(ASKING);
    else if (identity.tipo === 'fallo') setPhase({ fase: 'no', motivo: 'BAD_GOOGLE_TOKEN' });
    else takeAnswer(await requestAccountDeletion({ google_id_token: identity.idToken }));
  }

  async function takeBack() {
    // When the service doesn't confirm it, the phase stays, and the button to take it back remains
    // in view.
    if (!(await cancelAccountDeletion())) return;
    // Without this reset, reopening the panel could show a deletion that has been taken back.
    closedPhase.current = ASKING;
    setPhase(CLOSED);
  }

  return (
    <Card>
      <SettingRow
        icon={<Trash2 size={18} />}
        label={t('account.deleteAccount.title')}
        isOpen={isOpen}
        onClick={isOpen ? collapse : () => setPhase(closedPhase.current)}
      />
      {isOpen && (
        <Body key={phase.fase === 'pidiendo' ? 'preguntando' : phase.fase}>{content()}</Body>
      )}
    </Card>
  );

  function content(): ReactNode {
    switch (phase.fase) {
      // Both phases draw the same form, and Body gets the same key for both. The form thus stays
      // mounted while a request runs, and only its buttons change.
      case 'preguntando':
      case 'pidiendo':
        return (
          <Question
            password={password}
            onPassword={setPassword}
            busyWith={phase.fase === 'pidiendo' ? phase.con : undefined}
            onAskWithPassword={askWithPassword}
            onAskWithGoogle={() => setPhase({ fase: 'la-palabra' })}
            onCancel={collapse}
          />
        );
      // The word stands between the button for Google and the browser. Cancelling here goes back
      // one step and doesn't close the panel.
      case 'la-palabra':
        return <WordQuestion onConfirm={askWithGoogle} onCancel={() => setPhase(ASKING)} />;
      case 'correo-enviado':
        return (
          <>
            <h3>{t('account.deleteAccount.sentTitle')}</h3>
            <p>{t('account.deleteAccount.sent')}</p>
            {phase.horas > 0 && <p>{t('account.deleteAccount.expires', { count: phase.horas })}</p>}
            <TakeBack onTakeBack={takeBack} />
          </>
        );
      case 'pendiente':
        return (
          <>
            <p>{t('account.deleteAccount.pending')}</p>
            <Expiry date={phase.caducaEl} />
            <TakeBack onTakeBack={takeBack} />
          </>
        );
      case 'no':
        return (
          <Refusal
            motivo={phase.motivo}
            mensaje={phase.mensaje}
            onRetry={() => setPhase(ASKING)}
            onClose={collapse}
          />
        );
      case 'cerrado':
        return null;
    }
  }
}

/** One phase. When it goes with the focus inside, the panel's heading gets it. */
function Body({ children }: { children: ReactNode }) {
  const body = useRef<HTMLDivElement>(null);
  useFocusReturn(body);
  return (
    <div ref={body} className="account-deletion">
      {children}
    </div>
  );
}

interface QuestionProps {
  password: string;
  onPassword: (password: string) => void;
  /**
   * Names the way that is under way, or is undefined when the form is idle. The button of that way
   * shows as loading and the other one is disabled.
   */
  busyWith: 'contrasena' | 'google' | undefined;
  onAskWithPassword: () => void;
  onAskWithGoogle: () => void;
  onCancel: () => void;
}

function Question(props: QuestionProps) {
  const { password, onPassword, busyWith, onAskWithPassword, onAskWithGoogle, onCancel } = props;
  const { t } = useTranslation();
  const user = AuthStore((state) => state.user);
  const entroConGoogle = AuthStore((state) => state.entroConGoogle);
  // The account may have either way, both or neither. With neither, the form explains that and
  // offers just the cancel button. With both, the Google button takes the quieter look.
  const { conContrasena, conGoogle } = signInMethodsOf(user, entroConGoogle);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // A second submit while either way is busy does nothing, so one press can't become two
    // requests.
    if (!busyWith) onAskWithPassword();
  };
  return (
    <form onSubmit={submit}>
      <p>{t('account.deleteAccount.what')}</p>
      <p className="account-deletion-warning">{t('account.deleteAccount.irreversible')}</p>
      <p>{t('account.deleteAccount.mail')}</p>
      {!conContrasena && !conGoogle && <p>{t('account.deleteAccount.onlyOnMobile')}</p>}
      {conContrasena && (
        <Input
          label={t('account.deleteAccount.password')}
          type="password"
          autoComplete="current-password"
          value={password}
          onChange={(event) => onPassword(event.target.value)}
        />
      )}
      <div className="account-deletion-actions">
        <Button variant="ghost" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        {conGoogle && (
          <Button
            variant={conContrasena ? 'outline' : 'primary'}
            disabled={busyWith === 'contrasena'}
            isLoading={busyWith === 'google'}
            onClick={onAskWithGoogle}
          >
            {t('account.deleteAccount.askWithGoogle')}
          </Button>
        )}
        {conContrasena && (
          <Button
            type="submit"
            variant="primary"
            disabled={!password || busyWith === 'google'}
            isLoading={busyWith === 'contrasena'}
          >
            {t('account.deleteAccount.ask')}
          </Button>
        )}
      </div>
    </form>
  );
}

/** Google asks for no password when the browser knows the person: the word is the second thought. */
function WordQuestion(props: { onConfirm: () => void; onCancel: () => void }) {
  const { t, i18n } = useTranslation();
  const [word, setWord] = useState('');
  const palabra = t('account.deleteAccount.theWord');
  const plain = (text: string) => text.trim().toLocaleLowerCase(i18n.language);
  const isConfirmed = plain(word) === plain(palabra);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The same condition disables the button; checking it here covers each way of submitting the
    // form.
    if (isConfirmed) props.onConfirm();
  };
  return (
    <form onSubmit={submit}>
      <h3 className="account-deletion-warning">{t('account.deleteAccount.sureTitle')}</h3>
      <p>{t('account.deleteAccount.sureBody')}</p>
      <Input
        label={t('account.deleteAccount.typeToConfirm', { palabra })}
        placeholder={palabra}
        autoComplete="off"
        spellCheck={false}
        value={word}
        onChange={(event) => setWord(event.target.value)}
      />
      <div className="account-deletion-actions">
        <Button variant="outline" onClick={props.onCancel}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" variant="danger" disabled={!isConfirmed}>
          {t('account.deleteAccount.sureConfirm')}
        </Button>
      </div>
    </form>
  );
}

function Expiry({ date }: { date: string | undefined }) {
  const { t, i18n } = useTranslation();
  if (!date) return null;
  const time = new Date(date);
  // Formatting an invalid date would throw a RangeError and break the render, so a text that can't
  // be read as a date leaves its place in the sentence blank.
  const text = Number.isNaN(time.getTime())
    ? ''
    : cachedDateTimeFormat(i18n.language, { dateStyle: 'long', timeStyle: 'short' }).format(time);
  return <p>{t('account.deleteAccount.pendingUntil', { date: text })}</p>;
}

function TakeBack({ onTakeBack }: { onTakeBack: () => Promise<void> }) {
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);
  const takeBack = async () => {
    setIsBusy(true);
    await onTakeBack();
    // Matters when the taking back was not confirmed: the view is then still here, and its button
    // must be usable again.
    setIsBusy(false);
  };
  return (
    <div className="account-deletion-actions">
      <Button variant="outline" isLoading={isBusy} onClick={takeBack}>
        {t('account.deleteAccount.cancel')}
      </Button>
    </div>
  );
}

interface RefusalProps {
  motivo: DeletionRefusal;
  mensaje?: string;
  onRetry: () => void;
  onClose: () => void;
}

function Refusal({ motivo, mensaje, onRetry, onClose }: RefusalProps) {
  const { t } = useTranslation();
  // The order counts. A wrong password and a failed Google sign-in have their own texts even if a
  // message came along; for the other reasons that message goes first, and the general texts serve
  // when there is none.
  const explain = () => {
    if (motivo === 'BAD_PASSWORD') return t('account.deleteAccount.badPassword');
    if (motivo === 'BAD_GOOGLE_TOKEN') return t('account.deleteAccount.badGoogle');
    if (mensaje) return mensaje;
    return t(`account.deleteAccount.${motivo === 'NO_EMAIL' ? 'noEmail' : 'failed'}`);
  };
  return (
    <>
      <p className="account-deletion-warning" role="alert">
        {explain()}
      </p>
      <div className="account-deletion-actions">
        <Button variant="ghost" onClick={onClose}>
          {t('common.close')}
        </Button>
        {RETRIABLE.includes(motivo) && (
          <Button variant="outline" onClick={onRetry}>
            {t('account.deleteAccount.retry')}
          </Button>
        )}
      </div>
    </>
  );
}
