import { render } from "preact";
import { connectToHost } from "./platform/page/connection.ts";

const root = document.getElementById("app")!;

async function start(): Promise<void> {
  const { ended } = await connectToHost({ onFault: (error) => console.error(error) });
  render(<main data-connection="open">Lumora</main>, root);
  const end = await ended;
  render(
    <main data-connection={end}>
      <button type="button" onClick={() => location.reload()}>
        {end === "replaced" ? "Continuar aquí" : "Reintentar"}
      </button>
    </main>,
    root,
  );
}

void start();
