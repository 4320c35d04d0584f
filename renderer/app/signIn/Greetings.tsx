import './Greetings.css';

/** What the product does, in one picture. */
export function Greetings() {
  return (
    <div className="greetings" aria-hidden="true">
      <div className="greetings-talk">
        <div className="greetings-bubble" lang="ja">
          <p>こんにちは</p>
          <p lang="es">Hola</p>
        </div>
        <div className="greetings-bubble greetings-own" lang="fr">
          <p>Bonjour</p>
        </div>
        <div className="greetings-bubble" lang="ar">
          <p>مرحبًا</p>
          <p lang="en">Hello</p>
        </div>
      </div>
    </div>
  );
}
