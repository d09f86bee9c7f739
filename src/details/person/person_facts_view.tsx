/*
 * Draws the facts' card and the texts below it from the controller's signals. While the person is
 * loading, the rows known from the credit already show, with a progress line under them; when the
 * answer arrives, the component draws again and `personFacts` adds the rest. A failed request
 * leaves the credit's rows and ends the progress line.
 */
import type { BoundProps } from "../../navigation/route_binding.tsx";
import { ProgressLine, pick, ReadMoreText } from "../../ui_kit/index.ts";
import type { PersonDetailsController } from "./person_details_controller.ts";
import { type PersonFact, personFacts } from "./person_facts.ts";
import "./person_facts_view.css";

/** The facts' card, followed by the biography and other names. */
export function PersonFacts({ controller }: BoundProps<PersonDetailsController>) {
  const person = controller.person.value;
  const isLoading = controller.loadingPerson.value;
  // A biography of nothing but spaces becomes empty here, and its section is left out.
  const biography = person?.biography?.trim();
  // Names are trimmed first, so that blank ones drop out. Equal names may remain, which is why the
  // list below uses the index as its key.
  const otherNames = (person?.alsoKnownAs ?? []).map((name) => name.trim()).filter(Boolean);
  return (
    <div class="person-facts" data-loading={isLoading || undefined}>
      <div class="person-facts__card">
        {personFacts(controller.cast, person).map((fact) => (
          <PersonFactRow key={fact.label} {...fact} />
        ))}
        {isLoading && <ProgressLine />}
      </div>
      <div class="person-facts__text">
        {biography && (
          <section>
            <h2 class="section-title">{pick("Biografía", "Biography")}</h2>
            <ReadMoreText text={biography} />
          </section>
        )}
        {otherNames.length > 0 && (
          <section>
            <h2 class="section-title">{pick("También conocido como", "Also known as")}</h2>
            <ul class="person-facts__names">
              {otherNames.map((name, index) => (
                <li key={index}>{name}</li>
              ))}
            </ul>
          </section>
        )}
      </div>
    </div>
  );
}

/**
 * The icon is renamed with a capital letter because JSX takes a tag in lower case for an HTML
 * element.
 */
function PersonFactRow({ icon: IconView, label, value }: PersonFact) {
  return (
    <div class="person-fact">
      <IconView size={20} aria-hidden="true" />
      <span>
        <span class="person-fact__label">{label}</span>
        <span class="person-fact__value">{value}</span>
      </span>
    </div>
  );
}
