// What archives want of layers.
#pragma once

namespace QV::PDF {

class IDictionary;
class IPDFAContext;

/// Panels offer all layers from then on, and nothing but the user switches them.
void ConvertLayerConfigurations(IDictionary& catalog, IPDFAContext& context);

} // namespace QV::PDF
