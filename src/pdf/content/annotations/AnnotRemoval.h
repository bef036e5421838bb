// Taking annotations off a page.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <unordered_set>
#include <vector>

namespace QV::PDF {

using AnnotSet = std::unordered_set<IDictionary*>;

/// Their windows and the answers to them go as well, and fields that lose their last widget leave the form. Answers all
/// that went.
AnnotSet RemoveAnnotations(IDictionary& page, AnnotSet annotations);
/// Where files let several pages show one annotation: those that still do.
std::vector<IDictionary*> ListPagesOfShared(IDictionary& annotation);
/// The annotation, as it may be changed for this page alone: where others show it as well, the page gets a copy. That
/// one belongs to no field and has no window, since these go on telling what the others show.
IDictionary& TakeOwnAnnotation(IDictionary& page, IDictionary& annotation);
/// Takes widgets or fields out of the form, with the fields and groups that have nothing left then. The form would keep
/// them in the file otherwise, and their pages as well.
void RemoveFromForm(AnnotSet nodes);
/// The same for widgets that are about to leave this page, or go with it. Those that other pages show as well stay in
/// the form.
void RemoveWidgetsFromForm(const IDictionary& page, AnnotSet widgets);
/// What the document's structure has for a page, a form or an annotation. `key` has the place in its tree.
IObject* FindStructure(IDictionary& owner, std::string_view key);

} // namespace QV::PDF
