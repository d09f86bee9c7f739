/*
 * Renders a gallery page that shows the kit's controls in titled groups, with sample data and
 * handlers that mostly do nothing or open a message. The few values that change live in signals at
 * the top of `ControlsPart`: a control gets the value, its handler writes the new one, and the
 * signal brings it back with the next render. Some groups share a signal, so a choice made in one
 * place shows in the others. `Example` gives each group its frame, and `scales` supplies the
 * options wherever a scale is chosen.
 */
import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useMemo } from "preact/hooks";
import {
  ActionButton,
  CancelButton,
  DownloadIcon,
  DropDown,
  ExpandingSection,
  FocusTile,
  HeartIcon,
  InfoIcon,
  MenuButton,
  MoreIcon,
  PillButton,
  PlayIcon,
  ProgressLine,
  ProgressRing,
  pick,
  RadioGroup,
  ReadMoreText,
  SearchIcon,
  SeasonTabBar,
  Switch,
  showBottomSheet,
  showConfirmDialog,
  showDialog,
  showSnackBar,
  showToast,
  TabController,
  TextField,
} from "../index.ts";
import { longText } from "./samples.ts";

/**
 * `isTv` is handed on to the action button and the confirm dialog; the other controls here are the
 * same either way.
 */
export function ControlsPart({ isTv }: { readonly isTv: boolean }) {
  const text = useSignal("");
  // Shared by the sheet, the drop-down and the radio group. It must hold one of the values from
  // `scales`; "fit" is the first of them.
  const choice = useSignal("fit");
  const isOn = useSignal(true);
  // Taps by tile name. A tile that was never tapped has no entry, so readers fall back to 0.
  const runs = useSignal<Readonly<Record<string, number>>>({});
  // Kept for as long as the component is mounted. Built anew in each render, it would lose its
  // state whenever a signal read here changes, for example with every letter typed into the search
  // field. The 9 matches the number of labels below; change both together.
  const seasons = useMemo(() => new TabController(9, 1), []);
  // Counts from 1 for the viewer: index 0 becomes "Season 1", index 8 "Season 9".
  const labels = Array.from({ length: 9 }, (_, index) => `${pick("Temporada", "Season")} ${index + 1}`);
  return (
    <div class="gallery">
      <Example title={pick("Botones", "Buttons")}>
        <PillButton look="filled" icon={PlayIcon} label={pick("Reproducir", "Play")} onTap={() => showToast("▶")} />
        <PillButton icon={HeartIcon} label={pick("Añadir a favoritos", "Add to favorites")} />
        <PillButton look="outlined" icon={DownloadIcon} label={pick("Descargar", "Download")} />
        <CancelButton onTap={() => {}} />
        <PillButton look="danger" label={pick("Eliminar", "Delete")} />
        <PillButton label={pick("No disponible", "Unavailable")} disabled />
        <PillButton label={pick("Cargando", "Loading")} busy />
        <PillButton icon={SearchIcon} name={pick("Buscar", "Search")} />
        <ActionButton isTv={isTv} icon={InfoIcon} label={pick("Más información", "More info")} onTap={() => {}} />
        <MenuButton
          icon={MoreIcon}
          name={pick("Más", "More")}
          entries={() => [
            { label: pick("Compartir", "Share"), icon: InfoIcon, run: () => {} },
            { label: pick("Descargar", "Download"), icon: DownloadIcon, run: () => {} },
          ]}
        />
      </Example>

      <Example title={pick("Temporadas", "Seasons")} wide>
        <SeasonTabBar controller={seasons} labels={labels} />
      </Example>

      <Example title={pick("Baldosas con foco", "Focus tiles")}>
        {["auto", "native", "web"].map((name) => (
          <FocusTile
            key={name}
            width={180}
            height={64}
            focusZoom={1.04}
            viewKey={`tile-${name}`}
            onTap={() => {
              // A new object each time, because a signal only tells its readers when it gets a
              // different value; a count raised inside the old object would stay unseen. Two taps
              // on "web" lead from {} to { web: 1 } and then { web: 2 }, and the other tiles'
              // counts are copied along.
              runs.value = { ...runs.value, [name]: (runs.value[name] ?? 0) + 1 };
            }}
          >
            {(focused) => (
              <span style={{ margin: "auto", fontWeight: focused ? 700 : 500 }}>
                {name} {runs.value[name] ?? 0}
              </span>
            )}
          </FocusTile>
        ))}
      </Example>

      <Example title={pick("Diálogos y avisos", "Dialogs and messages")}>
        <PillButton
          viewKey="confirm"
          label={pick("Confirmar", "Confirm")}
          onTap={() =>
            showConfirmDialog({
              isTv,
              message: pick("¿Salir de la aplicación?", "Exit application?"),
              confirmLabel: pick("Sí, salir", "Yes, exit"),
              // Confirming just closes the dialog here; the application goes on, whatever the
              // message says.
              onConfirm: (close) => close(),
            })
          }
        />
        <PillButton
          viewKey="dialog"
          label={pick("Diálogo", "Dialog")}
          onTap={() =>
            showDialog({
              title: () => pick("Buscar episodio", "Search episode"),
              // What is typed isn't kept: the value is fixed, the input handler is empty, and both
              // buttons below do no more than close.
              content: () => <TextField autofocus label="T2 E15" value="" onInput={() => {}} />,
              actions: ({ close }) => (
                <>
                  <CancelButton onTap={() => close()} />
                  <PillButton look="filled" label={pick("Buscar", "Search")} onTap={() => close()} />
                </>
              ),
            })
          }
        />
        <PillButton
          viewKey="sheet"
          label={pick("Hoja", "Sheet")}
          onTap={() =>
            showBottomSheet({
              label: pick("Escala", "Scale"),
              // The signal is read when the sheet asks for its content, not when this page
              // renders, so the sheet opens with the latest choice, even one made in the
              // drop-down.
              content: ({ close }) => (
                <RadioGroup
                  label={pick("Escala", "Scale")}
                  options={scales()}
                  value={choice.value}
                  onChange={(value) => {
                    // The choice belongs to the page and so outlasts the sheet. It is written
                    // before closing, and the drop-down and the radio group further down follow
                    // it.
                    choice.value = value;
                    close();
                  }}
                />
              ),
            })
          }
        />
        <PillButton
          viewKey="snack"
          label={pick("Aviso con acción", "Message with action")}
          onTap={() =>
            showSnackBar({
              icon: DownloadIcon,
              title: pick("Descarga terminada", "Download finished"),
              text: "La última aurora",
              action: { label: pick("Abrir", "Open"), run: () => {} },
            })
          }
        />
        <PillButton
          viewKey="toast"
          label={pick("Aviso breve", "Toast")}
          onTap={() => showToast(pick("Se aplicará la próxima vez.", "It will apply next time."))}
        />
      </Example>

      <Example title={pick("Campos", "Fields")}>
        <div style={{ width: "min(100%, 340px)" }}>
          <TextField
            label={pick("Buscar películas y series", "Search movies and series")}
            leading={<SearchIcon size={20} aria-hidden="true" />}
            value={text.value}
            onInput={(value) => {
              // The field's text goes through the signal and comes back as `value`; without this
              // line the page would go on handing it the old text.
              text.value = value;
            }}
          />
        </div>
        <div style={{ width: "min(100%, 340px)" }}>
          <TextField
            label="URL"
            value="htp:/"
            error={pick("La dirección no es válida", "Invalid address")}
            onInput={() => {}}
          />
        </div>
        <DropDown
          label={pick("Escala", "Scale")}
          options={scales()}
          value={choice.value}
          onChange={(value) => {
            choice.value = value;
          }}
        />
        <Switch
          label={pick("Tema oscuro", "Dark theme")}
          isOn={isOn.value}
          onChange={(next) => {
            // The switch says which state it wants, so nothing is inverted here. The one after it
            // is fixed at off and ignores its changes.
            isOn.value = next;
          }}
        />
        <Switch label="Off" isOn={false} onChange={() => {}} />
      </Example>

      <Example title={pick("Opciones", "Options")}>
        <div style={{ width: "min(100%, 480px)" }}>
          <RadioGroup
            label={pick("Escala", "Scale")}
            options={scales()}
            value={choice.value}
            onChange={(value) => {
              choice.value = value;
            }}
          />
        </div>
      </Example>

      <Example title={pick("Progreso", "Progress")}>
        <ProgressRing />
        <ProgressRing value={0.6} />
        <div style={{ width: "200px" }}>
          <ProgressLine value={0.4} />
        </div>
        <div style={{ width: "200px" }}>
          <ProgressLine />
        </div>
      </Example>

      <Example title={pick("Texto", "Text")}>
        <div style={{ maxWidth: "680px" }}>
          <ReadMoreText text={longText} />
          <ExpandingSection title={pick("¿Por qué no se reproduce un video?", "Why does a video not play?")}>
            <p>{longText}</p>
          </ExpandingSection>
        </div>
      </Example>
    </div>
  );
}

/**
 * Builds the list anew with each call, so the labels are picked at the time of rendering. The
 * values don't depend on the language, which lets `choice` keep its meaning when the labels
 * differ.
 */
function scales() {
  return [
    { value: "fit", label: pick("Ajustar (imagen completa)", "Fit (whole picture)") },
    { value: "cover", label: pick("Cubrir (recorta los bordes)", "Cover (crops the edges)") },
    { value: "fill", label: pick("Rellenar (estira)", "Fill (stretches)") },
  ];
}

interface ExampleProps {
  readonly title: string;
  readonly wide?: boolean;
  readonly children: ComponentChildren;
}

/**
 * `wide` adds a second class to the usual one rather than replacing it, so the common styles of a
 * group still apply. Without it the group has its normal width.
 */
export function Example({ title, wide = false, children }: ExampleProps) {
  return (
    <section class={wide ? "gallery__example gallery__example--wide" : "gallery__example"}>
      <h2 class="gallery__title">{title}</h2>
      <div class="gallery__views">{children}</div>
    </section>
  );
}
